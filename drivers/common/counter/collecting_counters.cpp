#include "drivers/common/counter/collecting_counters.h"

namespace {

// A counter's collection in the block: pulses and time, 64 bits each
constexpr uint32_t kCollectionSize = 168;
constexpr uint32_t kCollectionTime = 8;
constexpr double kTimeUnitsPerSecond = 1e7;

constexpr uint32_t kLowTime = 4; // register, after that of the high time
constexpr double kTick = 2.5e-8;
constexpr double kFastSignal = 20e3;

} // namespace

CollectingCounters::CollectingCounters(DeviceModule& device, const CounterSpec& spec,
                                       const MeasurementSpec& measurement)
    : CounterModule(device, spec)
    , m_measurement(measurement)
{
}

ErrorCode CollectingCounters::FmRead(uint32_t first, uint32_t count, double* hertz)
{
    return readEach(first, count, hertz, [this](uint32_t counter) { return frequency(counter); });
}

ErrorCode CollectingCounters::PiRead(uint32_t first, uint32_t count, double* high, double* low)
{
    if (!offers(CapPwMeter)) {
        return ErrorFuncNotSpted;
    }
    return readWidths(first, count, high, low, [this](uint32_t counter) { return pulseWidth(counter); });
}

uint64_t CollectingCounters::collectedPulses(uint32_t counter) const
{
    return m_kernel.read<uint64_t>(m_measurement.collection + counter * kCollectionSize);
}

CollectingCounters::Measurement CollectingCounters::measure(uint32_t counter) const
{
    const uint32_t period = registerOf(counter, m_measurement.periodRegister);
    const uint64_t time =
        m_kernel.read<uint64_t>(m_measurement.collection + counter * kCollectionSize + kCollectionTime);
    Measurement measured = {period == 0 ? 0 : kClock / period, std::nullopt};
    if (time != 0) {
        measured.byCollection = double(collectedPulses(counter)) * kTimeUnitsPerSecond / double(time);
    }
    return measured;
}

double CollectingCounters::frequency(uint32_t counter) const
{
    const uint32_t method = storedSetting(CFG_FmMethodOfCounters, counter);
    const Measurement measured = measure(counter);
    if (method == FmCountOverTime) {
        return measured.byCollection.value_or(0);
    }
    if (method == FmAutomatic && measured.byPeriod > kFastSignal) {
        return fastFrequency(measured);
    }
    return m_measurement.noticesSilence && measured.byCollection == 0.0 ? 0 : measured.byPeriod;
}

double CollectingCounters::fastFrequency(const Measurement& measured) const
{
    return measured.byCollection.value_or(measured.byPeriod);
}

PulseWidth CollectingCounters::pulseWidth(uint32_t counter) const
{
    const double high = registerOf(counter, m_measurement.periodRegister);
    const double low = registerOf(counter, m_measurement.periodRegister + kLowTime);
    if (high == 0 && low == 0) { // no pulse yet
        return {0, 0};
    }
    return {(high + m_measurement.missingTicks) * kTick, (low + m_measurement.missingTicks) * kTick};
}
