// How simulated counters show what they count and measure: in registers, in the shared block, or on request.
#include <math.h>

#include "sim/modules/counters.h"

namespace sim {

namespace {

constexpr uint32_t kCollectionSize = 168;
constexpr double kUsualCollection = 0.01; // seconds, while no period is set
constexpr double kFastSignal = 20e3;

} // namespace

// The signal, as long as the counter looks at it.
Pulses Counters::measured(uint32_t counter) const
{
    const CounterCapability started = function(counter);
    const bool measures = started == CapFreqMeter || started == CapPwMeter || started == CapEdgeSeparation;
    return measures ? input(counter) : Pulses();
}

uint32_t Counters::ticks(double seconds, uint32_t shortBy) const
{
    return uint32_t(std::clamp(round(seconds * m_model.meter.clock) - shortBy, 0.0, double(UINT32_MAX)));
}

// Rising and falling edges within the collection period.
uint32_t Counters::edges(uint32_t counter) const
{
    const bool chosen = setting(CFG_FmMethodOfCounters, counter) == FmCountCollection;
    const double period =
        ldexp(1.0 / 64, chosen ? int(setting(CFG_FmCollectionPeriodOfCounters, counter)) : 0);
    return uint32_t(lround(2 * measured(counter).frequency * period));
}

uint32_t Counters::firstTime(uint32_t counter) const
{
    const Pulses signal = measured(counter);
    if (function(counter) == CapFreqMeter) {
        return ticks(signal.high() + signal.low(), m_model.meter.periodShortBy);
    }
    if (function(counter) == CapEdgeSeparation) {
        const uint32_t from = setting(CFG_EsStartCountingEdgeOfCounters, counter);
        const bool whole = from == setting(CFG_EsStopCountingEdgeOfCounters, counter);
        return ticks((whole || from == RisingEdge ? signal.high() : 0) +
                     (whole || from != RisingEdge ? signal.low() : 0));
    }
    return ticks(signal.high(), m_model.meter.widthShortBy);
}

void Counters::showRegisters(uint32_t counter)
{
    const MeterModel& meter = m_model.meter;
    if (meter.kind == MeterModel::ByRequest) {
        return;
    }
    Registers& registers = m_card.registers;
    const uint32_t value = meter.value + counter * meter.step;
    registers.onRead(value, [this, counter] {
        const bool downwards =
            m_model.meter.kind == MeterModel::FirstGeneration && function(counter) != CapPlainCounter;
        return downwards ? ~valueAt(counter, now()) : valueAt(counter, now());
    });
    const auto lowTime = [this, counter] {
        return ticks(measured(counter).low(), m_model.meter.widthShortBy);
    };
    if (meter.kind == MeterModel::FirstGeneration) {
        constexpr uint32_t kOverflows = 0x300;
        registers.onRead(value + 0x18,
                         [this, counter] { return measured(counter).frequency == 0 ? kOverflows : 0; });
        registers.onRead(value + 0x1C, [this, counter] { return edges(counter); });
        registers.onRead(value + 0x20, [this, counter] { return ticks(measured(counter).high()); });
        registers.onRead(value + 0x24, lowTime);
    } else if (meter.kind == MeterModel::RevisionB) {
        registers.onRead(value - 12, [this, counter] { return firstTime(counter); });
        registers.onRead(value - 8, lowTime);
    }
}

// A collection takes whole periods of the signal. For pulse widths its first word tells of a time-up.
void Counters::collect(uint32_t counter)
{
    if (!m_model.meter.collection) {
        return;
    }
    const double elapsed = now() - m_counters[counter].startTime;
    const double frequency = input(counter).frequency;
    const uint32_t milliseconds = setting(CFG_FmCollectionPeriodOfCounters, counter);
    const double period = milliseconds ? milliseconds * 1e-3 : kUsualCollection;
    double pulses = 0;
    double time = 0;
    if (function(counter) == CapFreqMeter && elapsed >= period) {
        pulses = ceil(frequency * period);
        time = pulses == 0 ? period : pulses / frequency;
    } else if (function(counter) == CapPwMeter && offsetOf(CFG_PiTimeupOfCounters)) {
        pulses = frequency == 0 && elapsed >= setting(CFG_PiTimeupOfCounters, counter) * 1e-3;
    }
    const uint32_t at = m_model.meter.collection + counter * kCollectionSize;
    m_card.block.set(at, uint64_t(pulses));
    m_card.block.set(at + 8, uint64_t(round(time * 1e7)));
}

uint32_t Counters::measureByRequest(uint32_t counter)
{
    const Pulses signal = measured(counter);
    const uint32_t period = ticks(signal.high() + signal.low());
    if (!m_model.meter.corrections) {
        return period;
    }
    const uint32_t method = setting(CFG_FmMethodOfCounters, counter);
    const bool counts =
        method == FmCountCollection || (method == FmAutomatic && signal.frequency > kFastSignal);
    m_card.block.set<uint32_t>(offsetOf(kMethodsInForce) + 4 * counter,
                               counts ? FmCountCollection : FmPeriod);
    m_card.block.set<uint8_t>(m_model.meter.corrections + counter, !counts);
    if (counts) {
        const uint32_t milliseconds = setting(CFG_FmCollectionPeriodOfCounters, counter);
        return uint32_t(lround(signal.frequency * (milliseconds ? milliseconds * 1e-3 : 1)));
    }
    return period == 0 ? 0 : period + 1;
}

// {function, first counter, count, 8 bytes of address, 0}
int Counters::read(const Request& request)
{
    const uint32_t first = request.get<uint32_t>(4);
    const uint32_t wanted = request.get<uint32_t>(8);
    auto* const values = reinterpret_cast<uint32_t*>(uintptr_t(request.get<uint64_t>(12)));
    if (first >= count() || wanted > count()) {
        return EINVAL;
    }
    for (uint32_t i = 0; i < wanted; i++) {
        const uint32_t counter = (first + i) % count();
        values[i] =
            request.get<uint32_t>(0) == CapFreqMeter ? measureByRequest(counter) : valueAt(counter, now());
    }
    return 0;
}

} // namespace sim
