#include "sim/modules/counters.h"

#include <math.h>

#include "linux/ioctls.h"
#include "sim/machine_lock.h"

namespace sim {

namespace {

constexpr uint32_t kValuesAt = 12; // in a request for a setting: after its id, the first counter and a count
constexpr double kOnboardClock = 1e6; // any clock of a one-shot but its own input

bool usesRing(CounterCapability function)
{
    return function >= CapBfdEventCounter && function <= CapBfdUdCounter;
}

} // namespace

Counters::Counters(Card& card, const CounterModel& model)
    : m_card(card)
    , m_model(model)
    , m_counters(model.counters)
{
    if (model.timerEvents) {
        card.countEvents(model.timerEvents, {{EventId(EvtCntTimer0 | model.eventTag), count()}});
    }
    if (model.oneShotEvents) {
        card.countEvents(model.oneShotEvents, {{EvtCntOneShot0, count()}});
    }
    for (uint32_t counter = 0; counter < count(); counter++) {
        showRegisters(counter);
    }
}

void Counters::powerUp()
{
    if (m_model.countAt) {
        m_card.block.set(m_model.countAt, count());
    }
    for (PropertyId id :
         {CFG_EcClkPolarityOfCounters, CFG_EcGatePolarityOfCounters, CFG_OsClkPolarityOfCounters,
          CFG_OsGatePolarityOfCounters, CFG_TmrGatePolarityOfCounters, CFG_PoGatePolarityOfCounters}) {
        preset(id, PolarityNormal);
    }
    for (PropertyId id : {CFG_OsOutSignalOfCounters, CFG_TmrOutSignalOfCounters, CFG_PoOutSignalOfCounters}) {
        preset(id, PositivePulse);
    }
    for (PropertyId id :
         {CFG_EsStartCountingEdgeOfCounters, CFG_EsStopCountingEdgeOfCounters, CFG_PoTriggerEdgeOfCounters}) {
        preset(id, RisingEdge);
    }
    preset(CFG_EcClkSourceOfCounters, SignalCounterClock0, 1);
    preset(CFG_OsClkSourceOfCounters, SignalCounterClock0, 1);
    preset(CFG_OsGateSourceOfCounters, SignalCounterGate0, 1);
    preset(CFG_OsDelayCountOfCounters, 1);
    preset(CFG_UdCountingTypeOfCounters, PulseDirection);
    preset(CFG_PoTriggerActionOfCounters, TriggerStarts);
    preset(CFG_CcpHiPeriodOfCounters, 98); // a microsecond
    preset(CFG_CcpLoPeriodOfCounters, 98);
    preset(CFG_PiTimeupOfCounters, 1000);
    if (m_model.timer.tick != 0) {
        const uint32_t code = m_model.timer.code(1e-3);
        preset(CFG_TmrFrequencyOfCounters, offsetOf(kTimerLowHalves) ? code / 2 : code);
        preset(kTimerLowHalves, code / 2);
    }
    if (m_model.pulse.tick != 0) {
        preset(CFG_PoHiPeriodOfCounters, m_model.pulse.code(0.5e-3));
        preset(CFG_PoLoPeriodOfCounters, m_model.pulse.code(0.5e-3));
    }
    for (uint32_t counter = 0; counter < count(); counter++) {
        end(counter);
    }
}

void Counters::joinBench()
{
    for (uint32_t counter = 0; counter < count(); counter++) {
        connect(counter, kBenchPulses);
    }
}

// ---------------------------------------------------------------------------------------------
// Settings

uint32_t Counters::offsetOf(PropertyId id) const
{
    const auto found = std::ranges::find(m_model.order, id);
    const uint32_t position = uint32_t(found - m_model.order.begin());
    return found == m_model.order.end() ? 0 : m_model.settings + 4 * m_model.listLength * position;
}

uint32_t Counters::setting(PropertyId id, uint32_t counter) const
{
    const uint32_t offset = offsetOf(id);
    return offset ? m_card.block.get<uint32_t>(offset + 4 * counter) : 0;
}

void Counters::preset(PropertyId id, uint32_t value, uint32_t step)
{
    if (const uint32_t offset = offsetOf(id)) {
        for (uint32_t counter = 0; counter < count(); counter++) {
            m_card.preset(offset + 4 * counter, value + step * counter);
        }
    }
}

int Counters::configure(const Request& request)
{
    const auto id = request.get<PropertyId>(0);
    const uint32_t values = request.get<uint32_t>(8);
    const auto& filter = m_model.filter;
    const uint8_t* const sent = request.bytes.data() + kValuesAt;
    if (id == CFG_NoiseFilterEnabledChannels && filter.enabled && values == count()) {
        memcpy(m_card.block.at(filter.enabled, values), sent, values);
        return 0;
    }
    if (id == CFG_NoiseFilterOverallBlockTime && filter.time && values != 0) {
        for (uint32_t i = 0; i < filter.codes; i++) { // a single value serves all
            memcpy(m_card.block.at(filter.time + i * filter.codeSize, filter.codeSize),
                   sent + (i < values ? i * filter.codeSize : 0), filter.codeSize);
        }
        return 0;
    }
    const uint32_t lists = id == CFG_TmrFrequencyOfCounters && offsetOf(kTimerLowHalves) ? 2 : 1;
    if (!offsetOf(id) || values != lists * count()) {
        return EINVAL;
    }
    const bool isPulse = id == CFG_PoHiPeriodOfCounters || id == CFG_PoLoPeriodOfCounters;
    for (uint32_t i = 0; i < values; i++) {
        m_card.block.set(offsetOf(id) + 4 * i,
                         request.get<uint32_t>(kValuesAt + 4 * i) + (isPulse ? m_model.pulseKeptPlus : 0));
    }
    for (uint32_t counter = 0; counter < count(); counter++) {
        changePace(counter);
    }
    return 0;
}

// ---------------------------------------------------------------------------------------------
// Requests

size_t Counters::argumentSize(uint32_t request, uintptr_t argument) const
{
    const auto* const words = reinterpret_cast<const uint32_t*>(argument);
    switch (request) {
    case IOCTL_CT_SET_CFG:
        if (!words) {
            return kValuesAt;
        }
        return kValuesAt + (words[0] == CFG_NoiseFilterEnabledChannels ? 1 : 4) * size_t(words[2]);
    case IOCTL_CT_START:
        return words && words[0] == CapUdCounter ? 16 : 12;
    case IOCTL_CT_RESET:
        return 12;
    case IOCTL_CT_READ:
        return 24;
    default:
        return 0;
    }
}

int Counters::serve(const Request& request)
{
    switch (request.number) {
    case IOCTL_CT_SET_CFG:
        return configure(request);
    case IOCTL_CT_START:
        return start(request);
    case IOCTL_CT_RESET:
        return reset(request);
    case IOCTL_CT_READ:
        return m_model.meter.kind == MeterModel::ByRequest ? read(request) : ENOTTY;
    default:
        return ENOTTY;
    }
}

// {function, first counter, count}
int Counters::start(const Request& request)
{
    const uint32_t first = request.get<uint32_t>(4);
    const uint32_t wanted = request.get<uint32_t>(8);
    if (first >= count() || wanted > count()) {
        return EINVAL;
    }
    for (uint32_t i = 0; i < wanted; i++) {
        if (function((first + i) % count()) != CapNone) {
            return EBUSY;
        }
    }
    for (uint32_t i = 0; i < wanted; i++) {
        begin((first + i) % count(), request.get<CounterCapability>(0));
    }
    return 0;
}

// {first counter, count, 1: only the value}
int Counters::reset(const Request& request)
{
    for (uint32_t i = 0; i < std::min(request.get<uint32_t>(4), count()); i++) {
        const uint32_t counter = (request.get<uint32_t>(0) + i) % count();
        if (request.get<uint32_t>(8) == 1) {
            resetValue(counter);
        } else if (!usesRing(function(counter))) {
            end(counter);
        }
    }
    return 0;
}

// ---------------------------------------------------------------------------------------------
// Counting and pulsing

CounterCapability Counters::function(uint32_t counter) const
{
    MachineLock lock;
    return m_counters[counter].function;
}

void Counters::begin(uint32_t counter, CounterCapability function)
{
    Counter& state = m_counters[counter];
    state = {
        .input = state.input, .gate = state.gate, .function = function, .startTime = now(), .since = now()};
    if (m_model.busy) {
        m_card.block.set<uint32_t>(m_model.busy + counter * m_model.busyStep,
                                   function != CapNone && !usesRing(function));
    }
    state.waits = function == CapOneShot || (function == CapPwModulator &&
                                             setting(CFG_PoTriggerSourceOfCounters, counter) != SignalNone);
    if (function == CapOneShot && isTriggerActive(counter)) {
        trigger(counter);
    }
    changePace(counter);
    collect(counter);
}

void Counters::connect(uint32_t counter, Pulses signal)
{
    MachineLock lock;
    m_counters.at(counter).input = signal;
    changePace(counter);
}

void Counters::setGate(uint32_t counter, bool high)
{
    MachineLock lock;
    Counter& state = m_counters.at(counter);
    const bool isEdge = high != state.gate;
    state.gate = high;
    if (isEdge && state.waits && isTriggerActive(counter)) {
        trigger(counter);
    }
    changePace(counter);
}

bool Counters::isTriggerActive(uint32_t counter) const
{
    const Counter& state = m_counters[counter];
    if (state.function == CapOneShot) {
        return setting(CFG_OsGateSourceOfCounters, counter) == SignalNone ||
               state.gate == (setting(CFG_OsGatePolarityOfCounters, counter) == PolarityNormal);
    }
    const uint32_t edge = setting(CFG_PoTriggerEdgeOfCounters, counter);
    return state.gate == (edge == RisingEdge || edge == HighLevel);
}

void Counters::trigger(uint32_t counter)
{
    constexpr double kDelayClock = 40e6;
    Counter& state = m_counters[counter];
    state.waits = false;
    state.before = 0;
    state.rate = 0;
    state.since = now() + setting(CFG_PoTriggerDelayCountOfCounters, counter) / kDelayClock;
}

bool Counters::isOpen(uint32_t counter, PropertyId enabled, PropertyId polarity) const
{
    return !setting(enabled, counter) ||
           m_counters[counter].gate == (setting(polarity, counter) == PolarityNormal);
}

PulseWidth Counters::outputWidth(uint32_t counter) const
{
    if (function(counter) == CapTimerPulse) {
        const double period = m_model.timer.seconds(double(setting(CFG_TmrFrequencyOfCounters, counter)) +
                                                    setting(kTimerLowHalves, counter));
        return {period / 2, period / 2};
    }
    if (function(counter) == CapPwModulator) {
        return {m_model.pulse.seconds(setting(CFG_PoHiPeriodOfCounters, counter)),
                m_model.pulse.seconds(setting(CFG_PoLoPeriodOfCounters, counter))};
    }
    return {0, 0};
}

double Counters::rateOf(uint32_t counter) const
{
    const Counter& state = m_counters[counter];
    const PulseWidth width = outputWidth(counter);
    const double period = width.HiPeriod + width.LoPeriod;
    const double made = period > 0 ? 1 / period : 0;
    switch (state.waits ? CapNone : state.function) {
    case CapEventCounter:
    case CapBfdEventCounter:
        return isOpen(counter, CFG_EcGateEnabledOfCounters, CFG_EcGatePolarityOfCounters)
                   ? state.input.frequency
                   : 0;
    case CapPlainCounter:
    case CapUdCounter:
    case CapBfdUdCounter:
        return state.input.frequency;
    case CapOneShot:
        return SignalDrop(setting(CFG_OsClkSourceOfCounters, counter)) == SignalCounterClock0 + counter
                   ? state.input.frequency
                   : kOnboardClock;
    case CapTimerPulse:
        return isOpen(counter, CFG_TmrGateEnabledOfCounters, CFG_TmrGatePolarityOfCounters) ? made : 0;
    case CapPwModulator:
        return isOpen(counter, CFG_PoGateEnabledOfCounters, CFG_PoGatePolarityOfCounters) ? made : 0;
    default:
        return 0;
    }
}

void Counters::changePace(uint32_t counter)
{
    Counter& state = m_counters[counter];
    if (const double time = now(); time > state.since) {
        state.before += state.rate * (time - state.since);
        state.since = time;
    }
    state.rate = rateOf(counter);
}

uint64_t Counters::pulsesAt(uint32_t counter, double seconds) const
{
    constexpr double kRounding = 1e-6; // a pulse that ends just then counts
    const Counter& state = m_counters[counter];
    return uint64_t(state.before + state.rate * std::max(0.0, seconds - state.since) + kRounding);
}

uint32_t Counters::valueAt(uint32_t counter, double seconds) const
{
    return uint32_t(pulsesAt(counter, seconds));
}

Counters::Output Counters::output(uint32_t counter) const
{
    MachineLock lock;
    const Counter& state = m_counters.at(counter);
    Output output = {state.reported, outputWidth(counter)};
    if (state.function == CapPwModulator) {
        const uint64_t limit = setting(CFG_PoOutCountOfCounters, counter);
        output.pulses = std::min(pulsesAt(counter, now()), limit == 0 ? UINT64_MAX : limit);
    }
    return output;
}

void Counters::signal(EventId ofCounter0, uint32_t counter)
{
    m_card.signal(EventId((ofCounter0 + counter) | m_model.eventTag));
}

void Counters::tick()
{
    for (uint32_t counter = 0; counter < count(); counter++) {
        Counter& state = m_counters[counter];
        const uint64_t pulses = pulsesAt(counter, now());
        if (state.function == CapTimerPulse && pulses != state.reported) {
            state.reported = pulses;
            signal(EvtCntTimer0, counter);
        }
        if (state.function == CapOneShot && !state.waits &&
            pulses >= setting(CFG_OsDelayCountOfCounters, counter)) {
            state.reported++;
            state.waits = true;
            changePace(counter);
            signal(EvtCntOneShot0, counter);
        }
        collect(counter);
    }
}

} // namespace sim
