#include "sim/modules/counter_encoders.h"

#include <utility>

#include "linux/ioctls.h"
#include "sim/machine_lock.h"
#include "sim/modules/digital_lines.h"

namespace sim {

namespace {

enum CompareCommand : uint32_t { SetTable = 1, SetInterval = 2, AddTable = 3, AddInterval = 4, Clear = ~0u };
constexpr uint32_t kEndless = ~0u;

} // namespace

EncoderCounters::EncoderCounters(Card& card, const CounterModel& model, const EncoderModel& encoders)
    : Counters(card, model)
    , m_encoderModel(encoders)
    , m_encoders(model.counters)
{
    const auto tagged = [&](EventId event) { return EventId(event | model.eventTag); };
    card.countEvents(encoders.events, {{tagged(EvtCntPatternMatch0), count()},
                                       {tagged(EvtCntCompareTableEnd0), count()},
                                       {tagged(EvtUdIndex0), count()},
                                       {tagged(EvtDiPmintPort000)}});
    card.module<DigitalLines>()->onEvent = [this](EventId event) {
        if (event == EvtDiPmintPort000) {
            takeSnapshot(event, count());
            signal(event, 0);
        }
    };
}

// ---------------------------------------------------------------------------------------------
// Counting

void EncoderCounters::begin(uint32_t counter, CounterCapability function)
{
    Counters::begin(counter, function);
    m_encoders[counter].indexResets = 0;
    resetValue(counter);
}

void EncoderCounters::resetValue(uint32_t counter)
{
    m_encoders[counter].position = setting(CFG_UdInitialValueOfCounters, counter);
    m_encoders[counter].pulsesTaken = pulsesAt(counter, now());
}

bool EncoderCounters::followsEncoder(uint32_t counter) const
{
    return function(counter) == CapUdCounter || function(counter) == CapBfdUdCounter;
}

uint32_t EncoderCounters::stepsPerPeriod(uint32_t counter) const
{
    const uint32_t type = setting(CFG_UdCountingTypeOfCounters, counter);
    return type == AbPhaseX4 ? 4 : type == AbPhaseX2 ? 2 : 1;
}

uint32_t EncoderCounters::valueAt(uint32_t counter, double seconds) const
{
    if (!followsEncoder(counter)) {
        return Counters::valueAt(counter, seconds);
    }
    const Encoder& encoder = m_encoders[counter];
    return encoder.position +
           uint32_t(pulsesAt(counter, seconds) - encoder.pulsesTaken) * stepsPerPeriod(counter);
}

void EncoderCounters::tick()
{
    Counters::tick();
    for (uint32_t counter = 0; counter < count(); counter++) {
        const uint64_t pulses = pulsesAt(counter, now());
        move(counter, int64_t(pulses - std::exchange(m_encoders[counter].pulsesTaken, pulses)));
    }
}

void EncoderCounters::turn(uint32_t counter, int32_t periods)
{
    MachineLock lock;
    move(counter, periods);
}

void EncoderCounters::move(uint32_t counter, int64_t periods)
{
    if (!followsEncoder(counter)) {
        return;
    }
    Encoder& encoder = m_encoders.at(counter);
    int64_t steps = periods * stepsPerPeriod(counter);
    const int32_t direction = steps < 0 ? -1 : 1;
    for (; steps != 0 && !encoder.toMatch.empty(); steps -= direction) {
        encoder.position += uint32_t(direction);
        if (encoder.position == encoder.toMatch.front().next) {
            match(counter);
        }
    }
    encoder.position += uint32_t(steps);
}

void EncoderCounters::match(uint32_t counter)
{
    std::deque<Interval>& toMatch = m_encoders[counter].toMatch;
    Interval& interval = toMatch.front();
    interval.next += interval.increment;
    if (interval.count != kEndless && --interval.count == 0) {
        toMatch.pop_front();
    }
    signal(EvtCntPatternMatch0, counter);
    if (toMatch.empty()) {
        signal(EvtCntCompareTableEnd0, counter);
    }
}

// ---------------------------------------------------------------------------------------------
// Snapshots

void EncoderCounters::passIndex(uint32_t counter)
{
    MachineLock lock;
    takeSnapshot(EventId(EvtUdIndex0 + counter), counter);
    Encoder& encoder = m_encoders.at(counter);
    if (encoder.indexResets < setting(CFG_UdCountValueResetTimesByIndexs, counter)) {
        encoder.indexResets++;
        resetValue(counter);
    }
    signal(EvtUdIndex0, counter);
}

void EncoderCounters::takeSnapshot(EventId source, uint32_t record)
{
    if (m_snapshotSources.contains(source)) {
        for (uint32_t counter = 0; counter < count(); counter++) {
            m_card.block.set(m_encoderModel.snapshots + 4 * (record * count() + counter),
                             valueAt(counter, now()));
        }
    }
}

// ---------------------------------------------------------------------------------------------
// Requests

size_t EncoderCounters::argumentSize(uint32_t request, uintptr_t argument) const
{
    const auto* const words = reinterpret_cast<const uint32_t*>(argument);
    if (request == IOCTL_CT_EXEC_SNAP) {
        return 16;
    }
    if (request != IOCTL_CT_CCMP_CFG) {
        return Counters::argumentSize(request, argument);
    }
    if (!words || words[0] == Clear) {
        return 8;
    }
    return words[0] == SetTable || words[0] == AddTable ? 12 + 4 * size_t(words[2]) : 20;
}

int EncoderCounters::serve(const Request& request)
{
    switch (request.number) {
    case IOCTL_CT_EXEC_SNAP: // {0 starts, 1 stops; event; first counter; count}
        if (request.get<uint32_t>(0) == 0) {
            m_snapshotSources.insert(request.get<EventId>(4));
        } else {
            m_snapshotSources.erase(request.get<EventId>(4));
        }
        return 0;
    case IOCTL_CT_CCMP_CFG:
        return setCompareValues(request);
    default:
        return Counters::serve(request);
    }
}

// {command, counter}, then {count, values} or {first value, increment, count}
int EncoderCounters::setCompareValues(const Request& request)
{
    const uint32_t command = request.get<uint32_t>(0);
    const uint32_t counter = request.get<uint32_t>(4);
    if (counter >= count()) {
        return EINVAL;
    }
    std::deque<Interval>& toMatch = m_encoders[counter].toMatch;
    if (command != AddTable && command != AddInterval) {
        toMatch.clear();
    }
    if (command == SetTable || command == AddTable) {
        for (uint32_t i = 0; i < request.get<uint32_t>(8); i++) {
            toMatch.push_back({request.get<uint32_t>(12 + 4 * i), 0, 1});
        }
    } else if (command != Clear && request.get<Interval>(8).count != 0) {
        toMatch.push_back(request.get<Interval>(8));
    }
    return 0;
}

} // namespace sim
