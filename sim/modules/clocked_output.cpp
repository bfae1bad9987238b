#include "sim/modules/clocked_output.h"

#include <condition_variable>

#include "sim/card.h"
#include "sim/machine_lock.h"

namespace sim {

namespace {

constexpr uint32_t kMark = 0x100;

// Words of the parameters, and of a trigger in them
constexpr uint32_t kStart = 4;
constexpr uint32_t kCount = 8;
constexpr uint32_t kAction = 0;
constexpr uint32_t kSource = 4;
constexpr uint32_t kEdge = 8;
constexpr uint32_t kDelay = 12;

// What a driver finds in a block that nobody has written yet.
constexpr double kFirstRate = 1000;
constexpr uint32_t kFirstSectionLength = 1024;

// For who waits for the end of a run. Never destroyed: a process may end while one of its threads waits.
std::condition_variable_any& runEnds = *new std::condition_variable_any;

} // namespace

ClockedOutput::ClockedOutput(Card& card, const OutputKind& kind, const ClockedOutputModel& model,
                             uint32_t channels, Sink sink)
    : m_card(card)
    , m_kind(kind)
    , m_model(model)
    , m_channels(channels)
    , m_sink(std::move(sink))
{
    if (model.state) {
        for (const Event event : {Transmitted, Underrun, OutputStopped, CacheEmptied}) {
            card.countEvents(wordOf(event), {{EventId(kind.firstEvent + int32_t(event))}});
        }
    }
}

void ClockedOutput::powerUp()
{
    m_ring = nullptr;
    if (!m_model.state) {
        return;
    }
    const OutputParameters& layout = m_model.layout;
    m_card.preset(m_model.parameters + kCount, 1u);
    m_card.preset(m_model.parameters + layout.clockSource, SignalInternalClock);
    m_card.preset(m_model.parameters + layout.rate, kFirstRate);
    m_card.preset(m_model.parameters + layout.sectionLength, kFirstSectionLength);
    for (const uint32_t trigger : layout.triggers) {
        if (trigger) {
            m_card.preset(m_model.parameters + trigger + kAction, TriggerStarts);
            m_card.preset(m_model.parameters + trigger + kEdge, RisingEdge);
        }
    }
}

// An output whose ring is gone is no longer prepared.
void ClockedOutput::unmapped(const void* address, size_t)
{
    if (address == m_ring) {
        stop();
        m_ring = nullptr;
        setState(Idle);
    }
}

size_t ClockedOutput::argumentSize(uint32_t request, uintptr_t) const
{
    if (request == m_kind.setParameters) {
        return m_model.layout.size;
    }
    return request == m_kind.execute ? 8 : 0;
}

int ClockedOutput::serve(const Request& request)
{
    if (!m_model.state) {
        return ENOTTY;
    }
    if (request.number == m_kind.setParameters) {
        return setParameters(request);
    }
    if (request.number == m_kind.setRing) {
        return setRing(request);
    }
    return request.number == m_kind.execute ? execute(request) : ENOTTY;
}

int ClockedOutput::setParameters(const Request& request)
{
    const OutputParameters& layout = m_model.layout;
    const uint32_t count = request.get<uint32_t>(kCount);
    const bool fits = request.get<uint32_t>(kStart) < m_channels && count != 0 && count <= m_channels;
    if (isRunning() || !fits || (layout.marked && request.get<uint32_t>(0) != kMark)) {
        return EINVAL;
    }
    memcpy(m_card.block.at(m_model.parameters, layout.size), request.bytes.data(), layout.size);
    return 0;
}

// The argument is the address of the driver's ring.
int ClockedOutput::setRing(const Request& request)
{
    const uint32_t length = parameter(m_model.layout.ringLength);
    if (isRunning() || length == 0 || request.argument == 0) {
        return EINVAL;
    }
    if (length > longestRing) {
        return ENOMEM;
    }
    m_ring = reinterpret_cast<const uint8_t*>(request.argument);
    m_card.block.set(m_model.ringLength, length);
    rewind();
    setState(Prepared);
    return 0;
}

// {command, option}
int ClockedOutput::execute(const Request& request)
{
    enum Command : uint32_t { Start = 0, Stop = 1 };
    enum StartOption : uint32_t { OnceAndWait = 0, Endless = 2 };
    constexpr uint32_t kFreeRing = 1; // among the options of a stop
    const uint32_t option = request.get<uint32_t>(4);
    switch (request.get<uint32_t>(0)) {
    case Start:
        if (!m_ring || isRunning() || option > Endless) {
            return EINVAL;
        }
        start(option == Endless);
        return option == OnceAndWait ? waitForEnd() : 0;
    case Stop:
        stop();
        if (option & kFreeRing) {
            m_ring = nullptr;
            setState(Idle);
        }
        return 0;
    default:
        return EINVAL;
    }
}

// The machine goes on meanwhile.
int ClockedOutput::waitForEnd()
{
    constexpr std::chrono::milliseconds kUntilSignal{1};
    const auto hasEnded = [this, before = m_runsEnded] { return m_runsEnded != before; };
    if (m_card.whims.has(Whim::Interruptions) && !runEnds.wait_for(machineMutex(), kUntilSignal, hasEnded)) {
        return EINTR;
    }
    runEnds.wait(machineMutex(), hasEnded);
    return m_card.present() ? 0 : ENODEV;
}

void ClockedOutput::start(bool endless)
{
    m_endless = endless;
    m_rate = scanRate();
    m_startTime = m_card.clock.now();
    m_ticks = 0;
    m_firstTick = hasStartTrigger() ? std::nullopt : std::optional<uint64_t>(0);
    m_endTick.reset();
    m_samples = 0;
    m_starved = false;
    setState(Running);
    m_waitsForClock = m_card.chassis != nullptr;
    if (m_card.chassis) {
        const auto& [first, second] = m_model.layout.triggers;
        m_card.chassis->arm(m_card, *this, m_rate, {m_model.parameters + first, m_model.parameters + second});
    }
}

void ClockedOutput::clockStarts(uint64_t time, double rate, double)
{
    m_startTime = time;
    m_rate = rate;
    m_waitsForClock = false;
}

void ClockedOutput::triggered(TriggerAction action, uint64_t tick)
{
    std::optional<uint64_t>& known = action == TriggerStarts ? m_firstTick : m_endTick;
    known = known.value_or(tick);
}

// After a stop, the next run begins at the ring's beginning again.
void ClockedOutput::stop()
{
    if (!isRunning()) {
        return;
    }
    if (m_card.chassis) {
        m_card.chassis->disarm(*this);
    }
    rewind();
    m_card.block.set(wordOf(TransmissionStopped), uint32_t(m_samples));
    setState(Stopped);
    signal(TransmissionStopped);
    signal(OutputStopped);
    m_runsEnded++;
    runEnds.notify_all();
}

void ClockedOutput::rewind()
{
    for (const uint32_t offset : {m_model.userPosition, m_model.kernelPosition, m_model.wrapped}) {
        m_card.block.set(offset, 0u);
    }
}

bool ClockedOutput::hasStartTrigger() const
{
    return std::ranges::any_of(m_model.layout.triggers, [this](uint32_t trigger) {
        return trigger && parameter(trigger + kSource) != SignalNone &&
               parameter(trigger + kAction) == TriggerStarts;
    });
}

void ClockedOutput::trigger(SignalDrop source, ActiveSignal edge)
{
    MachineLock lock;
    for (const uint32_t trigger : m_model.layout.triggers) {
        if (!trigger || parameter(trigger + kSource) != uint32_t(source) ||
            parameter(trigger + kEdge) != uint32_t(edge)) {
            continue;
        }
        triggered(TriggerAction(parameter(trigger + kAction)), m_ticks + parameter(trigger + kDelay));
    }
}

void ClockedOutput::tick()
{
    playUntil(double(m_card.clock.now()));
}

void ClockedOutput::playUntil(double time)
{
    constexpr double kRounding = 1e-3; // what ends just then is due
    MachineLock lock;
    const double elapsed = time - double(m_startTime) + kRounding;
    if (isRunning() && !m_waitsForClock && elapsed > 0) {
        const uint64_t due = uint64_t(elapsed * m_rate / 1e6);
        play(due - std::min(due, m_ticks));
    }
}

void ClockedOutput::play(uint64_t ticks)
{
    MachineLock lock;
    for (; ticks != 0 && isRunning(); ticks--) {
        if (m_endTick && m_ticks >= *m_endTick) {
            stop();
        } else if (m_firstTick && m_ticks >= *m_firstTick) {
            playScan();
        }
        m_ticks++;
        m_card.clock.reach(m_startTime + uint64_t(double(m_ticks) * 1e6 / m_rate));
    }
}

void ClockedOutput::playScan()
{
    for (uint32_t i = 0; i < parameter(kCount) && isRunning(); i++) {
        playSample((parameter(kStart) + i) % m_channels);
    }
}

uint64_t ClockedOutput::sectionLength() const
{
    const uint64_t length = std::max(1u, parameter(m_model.layout.sectionLength));
    return length * (m_kind.sectionsCountScans ? parameter(kCount) : 1);
}

// The samples after which the output goes back to the ring's beginning.
uint64_t ClockedOutput::roundLength() const
{
    const uint64_t ring = word(m_model.ringLength);
    const uint32_t sections = m_model.layout.sectionCount ? parameter(m_model.layout.sectionCount) : 0;
    return m_endless || sections == 0 ? ring : std::min(ring, sections * sectionLength());
}

// The program is told of each section that was played, and once when it has fallen behind. It changes the
// flag before its position, so they are read the other way round. A finite output takes the ring as it is.
void ClockedOutput::playSample(uint32_t channel)
{
    const uint32_t length = word(m_model.ringLength);
    const uint32_t position = uint32_t(m_samples++ % roundLength());
    const bool starved = m_endless && position >= word(m_model.userPosition) && !word(m_model.wrapped);
    uint32_t sample = 0;
    copyUnseen(&sample, m_ring + size_t(position) * m_kind.sampleSize, m_kind.sampleSize);
    m_sink(channel, sample);

    m_card.block.set(m_model.kernelPosition, (position + 1) % length);
    if (position + 1 == length) {
        m_card.block.set(m_model.wrapped, 0u);
    }
    if (starved && !m_starved) {
        signal(Underrun);
    }
    m_starved = starved;
    if (m_samples % sectionLength() == 0) {
        signal(Transmitted);
    }
    const uint32_t cycles = m_model.layout.cycles ? parameter(m_model.layout.cycles) : 1;
    if (!m_endless && m_samples == cycles * roundLength()) {
        stop();
    }
}

// A clock from outside runs as fast as the driver was told.
double ClockedOutput::scanRate() const
{
    MachineLock lock;
    const OutputParameters& layout = m_model.layout;
    const Memory parameters(m_card.block.at(m_model.parameters, layout.size), layout.size);
    if (parameter(layout.clockSource) != SignalInternalClock) {
        return std::max(1.0, parameters.get<double>(layout.rate));
    }
    const uint32_t divider = parameter(layout.divider);
    return m_model.scanRate ? m_model.scanRate(divider, parameters) : m_card.routedTimeBase() / divider;
}

bool ClockedOutput::isRunning() const
{
    MachineLock lock;
    return m_model.state && m_card.runState(m_model.state) == Running;
}

uint32_t ClockedOutput::word(uint32_t offset) const
{
    return m_card.block.get<uint32_t>(offset);
}

uint32_t ClockedOutput::wordOf(Event event) const
{
    constexpr uint32_t kUsualOrder[] = {0, 1, 4, 2, 3};
    return m_model.eventWords + 4 * (m_model.eventsByTheirIds ? uint32_t(event) : kUsualOrder[event]);
}

void ClockedOutput::signal(Event event)
{
    m_card.signal(EventId(m_kind.firstEvent + int32_t(event)));
}

} // namespace sim
