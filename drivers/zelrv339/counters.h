// The two counters of the RV-339, with a time base of 100 MHz.
#ifndef RV339_COUNTERS_H
#define RV339_COUNTERS_H

#include "drivers/common/counter/usb_counters.h"

constexpr Conversion kTimerFrequency = {
    .lowest = {1.193, 41'911'148},
    .highest = {10e6, 5},
    .toCode = [](double hertz) { return 100e6 / (2 * hertz) + 0.5; },
    .toValue =
        [](double divider) { return divider < 5 || divider > 41'911'148 ? 10e6 : 100e6 / (2 * divider); },
};

constexpr Conversion kPulseTime = {
    .lowest = {5e-8, 5},
    .highest = {0.25, 25'000'000},
    .toCode = [](double seconds) { return seconds / 1e-8 + 0.5; },
    .toValue = [](double ticks) { return ticks / 100e6; },
};

constexpr Conversion kTimeUp = {
    .lowest = {0, 0},
    .highest = {32.767, 32767},
    .toCode = [](double seconds) { return seconds * 1000; },
    .toValue = [](double milliseconds) { return milliseconds / 1000; },
};

// clang-format off
constexpr CounterSetting kCounterSettings[] = {
    {CFG_FmMethodOfCounters,           108, usbCounters::kMethod},
    {CFG_FmCollectionPeriodOfCounters, 124, usbCounters::kCollectionPeriod},
    {CFG_FmTimeupOfCounters,           132, kTimeUp},
    {CFG_TmrFrequencyOfCounters,       148, kTimerFrequency},
    {CFG_PoHiPeriodOfCounters,         156, kPulseTime},
    {CFG_PoLoPeriodOfCounters,         164, kPulseTime},
};
// clang-format on

constexpr CounterSpec kCounters = {
    .counters = 2,
    .functions = functions(CapEventCounter, CapTimerPulse, CapFreqMeter, CapPwModulator),
    .settings = kCounterSettings,
};

constexpr UsbMeasurementSpec kMeasurement = {.corrections = 104, .methodsInForce = 140};

class Rv339Counters : public UsbCounters {
public:
    using UsbCounters::UsbCounters;

private:
    // The range of timers is left to the kernel driver.
    ErrorCode checkStart(CounterCapability function, uint32_t first, uint32_t count) const override
    {
        return function == CapTimerPulse ? Success : checkRange(first, count);
    }
};

#endif
