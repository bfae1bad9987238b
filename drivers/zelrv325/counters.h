// The two counters of the RV-325: they count events and measure frequencies.
#ifndef RV325_COUNTERS_H
#define RV325_COUNTERS_H

#include "drivers/common/counter/usb_counters.h"

// Programs give it in the module's own unit.
constexpr Conversion kTimeUp = {
    .lowest = {0, 0},
    .highest = {65535, 65535},
    .toCode = [](double time) { return time; },
    .toValue = [](double code) { return code; },
};

// clang-format off
constexpr CounterSetting kCounterSettings[] = {
    {CFG_FmMethodOfCounters,           68, usbCounters::kMethod},
    {CFG_FmCollectionPeriodOfCounters, 76, usbCounters::kCollectionPeriod},
    {CFG_FmTimeupOfCounters,           84, kTimeUp},
};
// clang-format on

constexpr CounterSpec kCounters = {
    .counters = 2,
    .functions = functions(CapEventCounter, CapFreqMeter),
    .settings = kCounterSettings,
};

constexpr UsbMeasurementSpec kMeasurement = {.corrections = 64, .methodsInForce = 92};

#endif
