#include "sim/modules/clocked_input.h"

#include <errno.h>

#include <atomic>
#include <utility>

#include "sim/card.h"
#include "sim/machine_lock.h"

namespace sim {

namespace {

constexpr uint32_t kMarks = 4096;
constexpr uint32_t kMark = 0x100;

// Words of a trigger
constexpr uint32_t kAction = 0;
constexpr uint32_t kEdge = 8;

// What a driver finds in a block that nobody has written yet.
constexpr double kFirstRate = 1000;
constexpr uint32_t kFirstSectionLength = 1024;

} // namespace

ClockedInput::ClockedInput(Card& card, const ClockedInputModel& model, uint32_t sampleSize,
                           ScanOrder scanOrder, Sample sample)
    : m_card(card)
    , m_model(model)
    , m_sampleSize(sampleSize)
    , m_scanOrder(std::move(scanOrder))
    , m_sample(std::move(sample))
{
}

void ClockedInput::powerUp()
{
    m_kernelRing.reset();
    m_ring = nullptr;
    if (!m_model.state) {
        return;
    }
    const ParameterLayout& layout = m_model.layout;
    const auto preset = [&](int32_t offset, auto value) {
        if (offset >= 0) {
            m_card.preset(m_model.parameters + uint32_t(offset), value);
        }
    };
    preset(layout.count, 1u);
    preset(layout.mask, 1u);
    preset(layout.clockSource, SignalInternalClock);
    preset(layout.rate, kFirstRate);
    preset(layout.sectionLength, kFirstSectionLength);
    preset(layout.cycles, 1u);
    for (const uint32_t trigger : layout.triggers) {
        if (trigger != 0) {
            m_card.preset(m_model.parameters + trigger + kAction, TriggerStarts);
            m_card.preset(m_model.parameters + trigger + kEdge, RisingEdge);
        }
    }
}

// A module that is pulled out takes no more samples.
void ClockedInput::powerDown()
{
    leaveChassis();
    m_ring = nullptr;
    m_marks = nullptr;
}

// A module whose ring is gone takes no more samples either.
void ClockedInput::unmapped(const void* address, size_t)
{
    if (address == m_marks) {
        m_marks = nullptr;
    }
    if (address == m_ring) {
        m_ring = nullptr;
        if (state() == Running) {
            stop();
        }
        forgetSamples();
        setState(Idle);
    }
}

size_t ClockedInput::argumentSize(uint32_t request, uintptr_t) const
{
    if (request == m_model.kind.setParameters) {
        return m_model.layout.size;
    }
    return request == m_model.kind.execute ? 8 : 0;
}

int ClockedInput::serve(const Request& request)
{
    if (!m_model.state) {
        return ENOTTY;
    }
    if (request.number == m_model.kind.setParameters) {
        return setParameters(request);
    }
    if (request.number == m_model.kind.setRing) {
        return setRing(request);
    }
    return request.number == m_model.kind.execute ? execute(request) : ENOTTY;
}

const MemoryFile* ClockedInput::fileAt(uint64_t offset) const
{
    return offset == kRingOffset ? m_kernelRing.get() : nullptr;
}

int ClockedInput::setParameters(const Request& request)
{
    const ParameterLayout& layout = m_model.layout;
    if (state() == Running || (layout.mark >= 0 && request.get<uint32_t>(uint32_t(layout.mark)) != kMark)) {
        return EINVAL;
    }
    const uint32_t start = request.get<uint32_t>(uint32_t(layout.start));
    const uint32_t count = request.get<uint32_t>(uint32_t(layout.count));
    const uint32_t mask = layout.mask >= 0 ? request.get<uint32_t>(uint32_t(layout.mask)) : 0;
    if (count == 0 || m_scanOrder(start, count, mask).size() != count) {
        return EINVAL;
    }
    memcpy(m_card.block.at(m_model.parameters, layout.size), request.bytes.data(), layout.size);
    return 0;
}

// The argument is the address of the driver's ring, or 0 when the kernel provides it; that of its buffer for
// marks when there is one.
int ClockedInput::setRing(const Request& request)
{
    const uint32_t length = parameter(m_model.layout.ringLength);
    const bool markBuffer = m_model.marks.capacity != 0;
    if (state() == Running || length == 0 || (m_model.driverRing || markBuffer) != (request.argument != 0)) {
        return EINVAL;
    }
    if (length > longestRing) {
        return ENOMEM;
    }
    if (m_model.driverRing) {
        m_ring = reinterpret_cast<uint8_t*>(request.argument);
    } else {
        m_kernelRing = std::make_unique<MemoryFile>(size_t(length) * m_sampleSize);
        m_ring = m_kernelRing->base();
    }
    if (markBuffer) {
        m_marks = reinterpret_cast<uint8_t*>(request.argument);
        m_card.block.set(m_model.marks.capacity, kMarks);
    }
    forgetSamples();
    m_card.block.set(m_model.ringLength, length);
    setState(Prepared);
    return 0;
}

// {command, argument}
int ClockedInput::execute(const Request& request)
{
    enum Command : uint32_t { Start = 0, Stop = 1, Resume = 2 };
    enum StartMode : uint32_t { Finite = 1, Endless = 2 };
    const uint32_t argument = request.get<uint32_t>(4);
    switch (request.get<uint32_t>(0)) {
    case Start:
        if ((state() != Prepared && state() != Stopped) || (argument != Finite && argument != Endless)) {
            return EINVAL;
        }
        m_finite = argument == Finite;
        start();
        return 0;
    case Stop:
        if (state() == Running) {
            closeRecord();
            stop();
        }
        if (argument == 1) {
            m_kernelRing.reset();
            m_ring = nullptr;
            m_marks = nullptr;
            forgetSamples();
            setState(Idle);
        }
        return 0;
    case Resume:
        if (!m_model.waitsForRoom) {
            return EINVAL;
        }
        m_waitsForResume = false;
        transfer();
        return 0;
    default:
        return EINVAL;
    }
}

// What the driver has left of a run is gone with its ring, and with the next start.
void ClockedInput::forgetSamples()
{
    for (uint32_t word : {m_model.firstRecord, m_model.lastRecord, m_model.stoppedRecord, m_model.recordCount,
                          m_model.available, m_model.writePosition, m_model.readPosition, m_model.wrapped,
                          m_model.stopCount, m_model.anyCount}) {
        if (word) {
            m_card.block.set(word, 0u);
        }
    }
    memset(m_card.block.at(recordAt(0), m_model.record.size), 0, m_model.record.size);
}

void ClockedInput::start()
{
    const ParameterLayout& layout = m_model.layout;
    const uint32_t mask = layout.mask >= 0 ? parameter(layout.mask) : 0;
    m_channels = m_scanOrder(parameter(layout.start), parameter(layout.count), mask);
    m_rate = scanRate();
    m_startTime = m_card.clock.now();
    m_startSeconds = 0;
    m_firstTick = m_card.chassis ? std::nullopt : std::optional<uint64_t>(0);
    m_endTick.reset();
    m_dueScans = 0;
    m_scans = 0;
    m_room = 0;
    m_waitsForResume = false;
    m_position = 0;
    m_unpublished = 0;
    m_record = 0;
    m_recordsDone = 0;
    m_roundsEnded = 0;
    m_hiddenRounds = 0;
    m_nextMark = 0;

    Memory& block = m_card.block;
    m_card.synchronizeTime();
    forgetSamples();
    if (m_model.unit) {
        block.set(m_model.unit, parameter(layout.sectionLength) * uint32_t(m_channels.size()));
    }
    if (m_model.startTime) {
        block.set(m_model.startTime, m_startTime);
    }
    if (m_model.startTicks) {
        block.set(m_model.startTicks, m_card.ticksAt(m_startTime));
        block.set(m_model.startSeconds, 0.0);
    }
    openRecord();
    m_card.forgetPending(m_model.kind.overrun);
    setState(Running);
    if (m_card.chassis) {
        m_card.chassis->arm(
            m_card, *this, m_rate,
            {m_model.parameters + layout.triggers[0], m_model.parameters + layout.triggers[1]},
            m_model.delaysCountSamples ? uint32_t(m_channels.size()) : 1);
    }
}

void ClockedInput::clockStarts(uint64_t time, double rate, double seconds)
{
    m_startTime = time;
    m_rate = rate;
    m_startSeconds = seconds;
}

void ClockedInput::triggered(TriggerAction action, uint64_t tick)
{
    if (action == TriggerStops) {
        m_endTick = tick;
        return;
    }
    m_firstTick = tick;
    m_startTime = timeOfScan(tick);
    m_startSeconds += double(tick) / m_rate;
    openRecord(); // for its time stamp
}

void ClockedInput::leaveChassis()
{
    if (m_card.chassis) {
        m_card.chassis->disarm(*this);
    }
}

// A clock from outside runs as fast as the driver was told.
double ClockedInput::scanRate() const
{
    const ParameterLayout& layout = m_model.layout;
    const Memory parameters(m_card.block.at(m_model.parameters, layout.size), layout.size);
    if (parameter(layout.clockSource) != SignalInternalClock) {
        return parameters.get<double>(uint32_t(layout.rate));
    }
    if (m_model.scanRate) {
        return m_model.scanRate(parameters, m_card);
    }
    const ClockDivider& divider = m_model.divider;
    const double cycles = parameters.get<uint32_t>(divider.word) + double(divider.lessOne);
    const double timeBase = divider.timeBase != 0 ? divider.timeBase : m_card.routedTimeBase();
    return timeBase / (divider.shared ? cycles * double(m_channels.size()) : cycles);
}

void ClockedInput::stop()
{
    leaveChassis();
    if (m_model.stopCount) {
        const uint64_t samples = m_scans * m_channels.size();
        m_card.block.set(m_model.stopCount, uint32_t(std::min<uint64_t>(
                                                samples, m_card.block.get<uint32_t>(m_model.ringLength))));
    }
    if (m_model.anyCount) {
        m_card.block.set(m_model.anyCount, 1u);
    }
    setState(Stopped);
    m_card.signal(m_model.kind.stopped);
}

void ClockedInput::acquire(uint64_t scans)
{
    MachineLock lock;
    if (!m_firstTick) {
        leaveChassis();
        m_firstTick = 0;
    }
    m_dueScans += scans;
    transfer();
    if (m_waitsForResume) {
        m_card.clock.reach(timeOfScan(m_dueScans));
    }
}

// Takes the scans that are due by the clock.
void ClockedInput::tick()
{
    if (!m_model.state || state() != Running || !m_firstTick || m_card.clock.now() < m_startTime) {
        return;
    }
    const uint64_t end = m_endTick ? *m_endTick - std::min(*m_endTick, *m_firstTick) : UINT64_MAX;
    constexpr double kRounding = 1e-3; // microseconds: a scan that ends just then is due
    const auto due = uint64_t((double(m_card.clock.now() - m_startTime) + kRounding) * m_rate / 1e6);
    m_dueScans = std::max(m_dueScans, std::min(due, end));
    transfer();
    if (m_scans >= end && state() == Running) {
        closeRecord();
        stop();
    }
}

// Whether the ring takes another scan
bool ClockedInput::hasRoom()
{
    if (!m_model.waitsForRoom) {
        return true;
    }
    if (!m_waitsForResume && m_room < m_channels.size()) {
        m_room = m_card.block.get<uint32_t>(m_model.ringLength) - unreadSamples() - m_unpublished;
        m_waitsForResume = m_room < m_channels.size();
    }
    m_room -= m_waitsForResume ? 0 : m_channels.size();
    return !m_waitsForResume;
}

void ClockedInput::transfer()
{
    const ParameterLayout& layout = m_model.layout;
    const uint64_t section = std::max(parameter(layout.sectionLength), 1u);
    const uint64_t record = section * parameter(layout.sectionCount);
    while (m_scans < m_dueScans && m_ring && state() == Running && hasRoom()) {
        takeScan();
        if (m_scansInRecord % section != 0) {
            continue;
        }
        const bool recordEnds = m_finite && m_scansInRecord == record;
        if (recordEnds) {
            closeRecord();
        }
        publish();
        m_card.signal(m_model.kind.dataReady);
        if (recordEnds && (layout.oneRecord || m_recordsDone == parameter(layout.cycles))) {
            stop();
        }
    }
    if (!tellsWholeSections) {
        publish();
    }
}

void ClockedInput::takeScan()
{
    const double seconds = m_startSeconds + double(m_scans) / m_rate;
    for (uint32_t channel : m_channels) {
        const uint32_t sample = m_sample(channel, seconds);
        copyUnseen(m_ring + size_t(m_position) * m_sampleSize, &sample, m_sampleSize);
        if (++m_position == m_card.block.get<uint32_t>(m_model.ringLength)) {
            m_position = 0;
            m_roundsEnded++;
        }
        m_unpublished++;
    }
    m_scans++;
    m_scansInRecord++;
    m_card.clock.reach(timeOfScan(m_scans));
}

void ClockedInput::mark(int32_t source)
{
    MachineLock lock;
    if (!m_marks) {
        return;
    }
    const DataMark mark = {int64_t(m_scans), source, 0};
    copyUnseen(m_marks + m_nextMark * sizeof mark, &mark, sizeof mark);
    m_nextMark = (m_nextMark + 1) % kMarks;
    m_card.block.add(recordAt(m_record) + m_model.marks.written, 1);
}

uint64_t ClockedInput::timeOfScan(uint64_t scan) const
{
    return m_startTime + uint64_t(double(scan) / m_rate * 1e6);
}

// A scan is taken when its period is over.
double ClockedInput::time() const
{
    const bool running = m_model.state && state() == Running;
    return running ? double(m_startTime) + double(m_scans + 1) / m_rate * 1e6 : double(m_card.clock.now());
}

// Tells the driver of the samples since the last time, and of those that it has lost.
void ClockedInput::publish()
{
    if (m_unpublished == 0) {
        return;
    }
    std::atomic_thread_fence(std::memory_order_release); // the samples first
    Memory& block = m_card.block;
    if (m_hiddenRounds != 0 && !m_card.isPending(m_model.kind.overrun)) {
        m_hiddenRounds = 0; // the driver has caught up
    }
    const uint64_t unread = unreadSamples() + m_unpublished;
    if (m_model.record.table) {
        const uint32_t written = recordAt(m_record) + m_model.record.written;
        if (m_model.record.longCounts) {
            block.set(written, block.get<uint64_t>(written) + m_unpublished);
        } else {
            block.set(written, block.get<uint32_t>(written) + m_unpublished);
        }
    }
    if (m_model.available) {
        block.add(m_model.available, m_unpublished);
    }
    if (m_model.writePosition) {
        publishPosition();
    }
    m_unpublished = 0;
    m_roundsEnded = 0;
    reportOverrun(unread);
}

// The position first: with the old one, a reader would take the flag for a whole ring of new samples.
void ClockedInput::publishPosition()
{
    m_card.block.set(m_model.writePosition, m_position);
    if (m_model.wrapped && m_roundsEnded != 0) {
        std::atomic_thread_fence(std::memory_order_release);
        m_hiddenRounds += m_roundsEnded - 1 + (m_card.block.get<uint32_t>(m_model.wrapped) != 0);
        m_card.block.set(m_model.wrapped, 1u);
    }
}

void ClockedInput::reportOverrun(uint64_t unread)
{
    const uint32_t length = m_card.block.get<uint32_t>(m_model.ringLength);
    if (unread > length) {
        m_card.block.set(m_model.overrun, uint32_t((m_position + length - unread % length) % length));
        m_card.block.set(m_model.overrun + 4, uint32_t(unread - length));
        m_card.signal(m_model.kind.overrun);
    }
}

// The driver may be changing its counts just now.
uint64_t ClockedInput::unreadSamples() const
{
    const Memory& block = m_card.block;
    int64_t unread = 0;
    if (!m_model.record.table) {
        unread -= block.get<uint32_t>(m_model.readPosition);
        const int64_t rounds = m_hiddenRounds + (block.get<uint32_t>(m_model.wrapped) != 0);
        unread +=
            rounds * block.get<uint32_t>(m_model.ringLength) + block.get<uint32_t>(m_model.writePosition);
        return uint64_t(std::max<int64_t>(0, unread));
    }
    for (uint32_t i = block.get<uint32_t>(m_model.firstRecord);; i = (i + 1) % m_model.record.entries) {
        unread += std::max(0, int32_t(block.get<uint32_t>(recordAt(i) + m_model.record.written) -
                                      block.get<uint32_t>(recordAt(i) + m_model.record.read)));
        if (i == m_record) {
            return uint64_t(unread);
        }
    }
}

// The entry behind a closed record is empty, so that a driver which has read everything finds nothing.
void ClockedInput::openRecord()
{
    const RecordLayout& layout = m_model.record;
    m_scansInRecord = 0;
    if (!layout.table) {
        return;
    }
    Memory& block = m_card.block;
    const uint32_t entry = recordAt(m_record);
    memset(block.at(entry, layout.size), 0, layout.size);
    block.set(entry + layout.offset, m_position);
    if (layout.timeStamp) {
        block.set(entry, m_card.ticksAt(timeOfScan(m_scans)) & 0xFFFFFFFFFFFFFF);
    }
    if (layout.open) {
        block.set(entry + layout.flags, layout.open);
    }
    if (m_model.marks.capacity) {
        block.set(entry + m_model.marks.next, m_nextMark);
        block.set(entry + m_model.marks.firstSample, m_scans * m_channels.size());
    }
    if (m_model.lastRecord) {
        block.set(m_model.lastRecord, m_record);
    }
}

// The next record is opened first: a driver goes on to it as soon as it sees the flag of the closed one.
void ClockedInput::closeRecord()
{
    publish();
    m_recordsDone++;
    const uint32_t full = std::exchange(m_record, (m_record + 1) % m_model.record.entries);
    openRecord();
    if (!m_model.record.table) {
        return;
    }
    std::atomic_thread_fence(std::memory_order_release);
    const uint32_t flags = recordAt(full) + m_model.record.flags;
    m_card.block.set(flags, uint8_t(m_card.block.get<uint8_t>(flags) | m_model.record.closed));
    m_card.block.set(m_model.recordCount, m_recordsDone);
    if (m_model.stoppedRecord) {
        m_card.block.set(m_model.stoppedRecord, full);
    }
}

uint32_t ClockedInput::recordAt(uint32_t index) const
{
    return m_model.record.table + index * m_model.record.size;
}

ControlState ClockedInput::state() const
{
    return m_card.runState(m_model.state);
}

void ClockedInput::setState(ControlState state)
{
    m_card.setRunState(m_model.state, state);
}

// A setting of the parameters in force.
uint32_t ClockedInput::parameter(int32_t offset) const
{
    return m_card.block.get<uint32_t>(m_model.parameters + uint32_t(offset));
}

} // namespace sim
