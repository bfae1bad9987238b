#include "sim/modules/counter_rings.h"

#include <math.h>

#include <atomic>
#include <utility>

#include "linux/ioctls.h"
#include "sim/machine_lock.h"

namespace sim {

namespace {

constexpr uint32_t kMask = 8;      // in the parameters
constexpr double kRounding = 1e-9; // what ends just then is due

} // namespace

CounterRings::CounterRings(Card& card, const CounterRingsModel& model)
    : m_card(card)
    , m_model(model)
    , m_counters(*card.module<Counters>())
    , m_rings(m_counters.count())
{
    if (model.events) {
        const uint32_t count = m_counters.count();
        uint32_t word = model.events;
        for (EventId event : {EvtCiDataReady, EvtCiOverrun, EvtCiCacheOverflow, EvtCoDataTransmitted,
                              EvtCoUnderrun, EvtCoCacheEmptied, EvtCoTransStopped, EvtCntrStopped}) {
            card.countEvents(word, {{EventId(event | m_counters.model().eventTag), count}});
            word += 4 * count;
        }
    }
}

void CounterRings::powerUp()
{
    m_card.preset(m_model.parameters + 4, 1u); // counter 0 alone
    m_card.preset(m_model.parameters + kMask, 1u);
    for (uint32_t counter = 0; counter < m_rings.size(); counter++) {
        m_card.preset(m_model.parameters + m_model.clockSources + 4 * counter, SignalExternalClock);
        m_rings[counter] = {};
    }
}

// A driver gives its memory back even when the request to free the ring was refused.
void CounterRings::unmapped(const void* address, size_t)
{
    for (uint32_t counter = 0; counter < m_rings.size(); counter++) {
        if (!m_model.spacing && m_rings[counter].words == address) {
            stop(counter);
            free(counter);
        }
    }
}

void CounterRings::connectSampleClock(double frequency)
{
    MachineLock lock;
    m_sampleClock = frequency;
}

std::vector<PulseWidth> CounterRings::takePlayed(uint32_t counter)
{
    MachineLock lock;
    return std::exchange(m_rings.at(counter).played, {});
}

uint32_t CounterRings::parameter(uint32_t list, uint32_t counter) const
{
    return m_card.block.get<uint32_t>(m_model.parameters + list + 4 * counter);
}

uint32_t CounterRings::get(uint32_t counter, Word word) const
{
    return m_card.block.get<uint32_t>(at(counter, m_model.length) + 4 * word);
}

void CounterRings::set(uint32_t counter, Word word, uint32_t value)
{
    auto* const field =
        reinterpret_cast<uint32_t*>(m_card.block.at(at(counter, m_model.length) + 4 * word, 4));
    std::atomic_ref(*field).store(value); // after the samples that it tells of
}

ControlState CounterRings::state(uint32_t counter) const
{
    return m_card.runState(at(counter, m_model.state));
}

void CounterRings::setState(uint32_t counter, ControlState state)
{
    m_card.setRunState(at(counter, m_model.state), state);
}

// ---------------------------------------------------------------------------------------------
// Requests

size_t CounterRings::argumentSize(uint32_t request, uintptr_t) const
{
    switch (request) {
    case IOCTL_FCT_SET_PARAM:
        return m_model.parameterSize;
    case IOCTL_FCT_SET_BUFFER:
        return m_model.spacing ? 12 : 16;
    case IOCTL_FCT_EXEC:
        return 8;
    default:
        return 0;
    }
}

int CounterRings::serve(const Request& request)
{
    switch (request.number) {
    case IOCTL_FCT_SET_PARAM:
        memcpy(m_card.block.at(m_model.parameters, m_model.parameterSize), request.bytes.data(),
               m_model.parameterSize);
        return 0;
    case IOCTL_FCT_SET_BUFFER:
        return attach(request);
    case IOCTL_FCT_EXEC: // {0 starts, 1: once} or {1 stops, 1: and frees}
        if (request.get<uint32_t>(0) == 0) {
            return start(request.get<uint32_t>(4) == 1);
        }
        for (uint32_t counter = 0; counter < m_rings.size(); counter++) {
            stop(counter);
            if (request.get<uint32_t>(4) == 1) {
                free(counter);
            }
        }
        return 0;
    default:
        return ENOTTY;
    }
}

// {counter, bytes, address}
int CounterRings::attach(const Request& request)
{
    const uint32_t counter = request.get<uint32_t>(0);
    if (counter >= m_rings.size() || state(counter) == Running) {
        return EINVAL;
    }
    const uint32_t length = parameter(m_model.ringLengths, counter);
    if (length == 0 || (!m_model.spacing && request.get<uint32_t>(4) != uint64_t(length) * 4)) {
        return EINVAL;
    }
    free(counter);
    Ring& ring = m_rings[counter];
    if (m_model.spacing) {
        ring.file = std::make_unique<MemoryFile>(size_t(length) * 4);
        ring.words = reinterpret_cast<uint32_t*>(ring.file->base());
    } else {
        ring.words = reinterpret_cast<uint32_t*>(uintptr_t(request.get<uint64_t>(8)));
    }
    ring.mode = CounterCapability(parameter(m_model.modes, counter));
    set(counter, Length, length);
    setState(counter, Prepared);
    return 0;
}

const MemoryFile* CounterRings::fileAt(uint64_t offset) const
{
    for (uint32_t counter = 0; counter < m_rings.size(); counter++) {
        if (offset == (counter + 1) * m_model.spacing) {
            return m_rings[counter].file.get();
        }
    }
    return nullptr;
}

int CounterRings::start(bool once)
{
    m_once = once;
    for (uint32_t counter = 0; counter < m_rings.size(); counter++) {
        Ring& ring = m_rings[counter];
        if (!(parameter(kMask, 0) >> counter & 1) || !ring.words) {
            continue;
        }
        if (ring.mode != CapBfdPwModulator) { // whose ring the program has filled
            set(counter, Written, 0);
            set(counter, Wrapped, 0);
        }
        set(counter, Read, 0);
        ring.time = m_card.clock.seconds();
        ring.samples = 0;
        ring.pace = {};
        m_counters.begin(counter, ring.mode);
        setState(counter, Running);
    }
    return 0;
}

void CounterRings::stop(uint32_t counter)
{
    if (state(counter) != Running) {
        return;
    }
    m_counters.end(counter);
    setState(counter, Stopped);
    if (m_rings[counter].mode == CapBfdPwModulator) {
        m_counters.signal(EvtCoTransStopped, counter);
    }
    m_counters.signal(EvtCntrStopped, counter);
}

void CounterRings::free(uint32_t counter)
{
    m_rings[counter].file.reset();
    m_rings[counter].words = nullptr;
    for (Word word : {Length, Written, Read, Wrapped}) {
        set(counter, word, 0);
    }
    if (m_model.full) {
        m_card.block.set(at(counter, m_model.full), 0u);
    }
    setState(counter, Idle);
}

// ---------------------------------------------------------------------------------------------
// Running

void CounterRings::tick()
{
    const double time = m_card.clock.seconds();
    for (uint32_t counter = 0; counter < m_rings.size(); counter++) {
        if (m_rings[counter].mode == CapBfdPwModulator) {
            playUntil(counter, time + kRounding);
        } else {
            sampleUntil(counter, time);
        }
    }
}

void CounterRings::sampleUntil(uint32_t counter, double time)
{
    Ring& ring = m_rings[counter];
    const Pulses input = m_counters.input(counter);
    const double rate =
        parameter(m_model.clockSources, counter) == SignalNone ? input.frequency : m_sampleClock;
    if (rate != ring.pace.rate) {
        ring.pace = {rate, ring.time, ring.samples};
    }
    if (rate == 0) {
        ring.time = time;
        return;
    }
    const auto ticks = [&](double seconds) {
        return uint32_t(lround(seconds * m_counters.model().meter.clock));
    };
    const auto nextTime = [&] {
        return ring.pace.since + double(ring.samples + 1 - ring.pace.samplesBefore) / rate;
    };
    while (state(counter) == Running && nextTime() <= time + kRounding) {
        ring.time = nextTime();
        if (ring.mode == CapBfdPwMeter) {
            store(counter, {ticks(input.high()), ticks(input.low())});
        } else {
            store(counter, {m_counters.valueAt(counter, ring.time)});
        }
    }
}

// The program changes the flag before its position, so they are read the other way round.
void CounterRings::store(uint32_t counter, std::initializer_list<uint32_t> sample)
{
    const uint32_t position = get(counter, Written);
    const uint32_t words = uint32_t(sample.size());
    const bool overruns = position == get(counter, Read) && get(counter, Wrapped);
    copyUnseen(m_rings[counter].words + position, sample.begin(), sample.size() * sizeof(uint32_t));
    const uint32_t next = (position + words) % get(counter, Length);
    set(counter, Written, next);
    if (next == 0) {
        set(counter, Wrapped, 1);
    }
    if (m_model.full) {
        m_card.block.set<uint32_t>(at(counter, m_model.full),
                                   next == get(counter, Read) && get(counter, Wrapped));
    }
    if (overruns) {
        m_card.block.set(at(counter, m_model.overrun), position);
        m_card.block.set(at(counter, m_model.overrun) + 4, get(counter, Length));
        m_counters.signal(EvtCiOverrun, counter);
    }
    finishSample(counter, words, EvtCiDataReady);
}

// When nothing new has come, what the ring still holds is played again.
void CounterRings::playUntil(uint32_t counter, double time)
{
    Ring& ring = m_rings[counter];
    const Divider& divider = m_counters.model().pulse;
    while (state(counter) == Running) {
        const uint32_t position = get(counter, Read);
        uint32_t codes[2];
        copyUnseen(codes, ring.words + position, sizeof codes);
        const PulseWidth pulse = {divider.seconds(codes[0]), divider.seconds(codes[1])};
        if (ring.time + pulse.HiPeriod + pulse.LoPeriod > time) {
            return;
        }
        ring.time += pulse.HiPeriod + pulse.LoPeriod;
        if (!m_card.clock.running()) { // nobody would fetch them
            ring.played.push_back(pulse);
        }
        const bool underruns = position == get(counter, Written) && !get(counter, Wrapped);
        const uint32_t next = (position + 2) % get(counter, Length);
        set(counter, Read, next);
        if (next == 0) {
            set(counter, Wrapped, 0);
        }
        if (underruns) {
            m_counters.signal(EvtCoUnderrun, counter);
        }
        finishSample(counter, 2, EvtCoDataTransmitted);
    }
}

void CounterRings::finishSample(uint32_t counter, uint32_t words, EventId atSectionEnd)
{
    const uint64_t samples = ++m_rings[counter].samples;
    if (samples % std::max(1u, parameter(m_model.sectionLengths, counter)) == 0) {
        m_counters.signal(atSectionEnd, counter);
    }
    if (m_once && samples * words >= get(counter, Length)) {
        stop(counter);
    }
}

} // namespace sim
