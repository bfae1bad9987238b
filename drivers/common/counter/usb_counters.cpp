#include "drivers/common/counter/usb_counters.h"

namespace {

constexpr double kClock = 100e6;
constexpr uint32_t kUsualCollection = 1000; // milliseconds, when none is set

} // namespace

UsbCounters::UsbCounters(DeviceModule& device, const CounterSpec& spec, const UsbMeasurementSpec& measurement)
    : CounterModule(device, spec)
    , m_measurement(measurement)
{
}

ErrorCode UsbCounters::EcRead(uint32_t first, uint32_t count, uint32_t* values)
{
    if (ErrorCode result = values ? checkRange(first, count) : ErrorBufferIsNull) {
        return result;
    }
    return requestValues(CapEventCounter, first, count, values);
}

ErrorCode UsbCounters::FmRead(uint32_t first, uint32_t count, double* hertz)
{
    if (ErrorCode result = hertz ? checkRange(first, count) : ErrorBufferIsNull) {
        return result;
    }
    const std::lock_guard hold(m_kernel);
    uint32_t measured[MAX_CNTR_CH_COUNT] = {};
    if (ErrorCode result = requestValues(CapFreqMeter, first, count, measured)) {
        return result;
    }
    for (uint32_t i = 0; i < count; i++) {
        hertz[i] = frequency((first + i) % m_count, measured[i]);
    }
    return Success;
}

double UsbCounters::frequency(uint32_t counter, uint32_t measured) const
{
    const uint32_t correction = m_kernel.read<uint8_t>(m_measurement.corrections + counter) != 0 ? 1 : 0;
    if (measured <= correction) {
        return 0;
    }
    if (wordOf(counter, m_measurement.methodsInForce) == FmCountCollection) {
        const uint32_t period = storedSetting(CFG_FmCollectionPeriodOfCounters, counter);
        return measured * 1000.0 / (period != 0 ? period : kUsualCollection);
    }
    return kClock / (measured - correction);
}
