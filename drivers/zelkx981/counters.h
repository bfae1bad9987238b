// The counters of the KX-981 cards: two at most, which count and measure.
#ifndef KX981_COUNTERS_H
#define KX981_COUNTERS_H

#include "drivers/common/counter/first_generation_counters.h"

// clang-format off
constexpr CounterSetting kCounterSettings[] = {
    {CFG_EcClkPolarityOfCounters,  0x0F4, kPolarity},
    {CFG_EcGatePolarityOfCounters, 0x0FC, kPolarity},
    {CFG_EcGateEnabledOfCounters,  0x104, kOnOrOff},
};
// clang-format on

constexpr CounterSpec kCounters = {
    .counters = 2,
    .countAt = 0x8C,
    .functions = functions(CapPlainCounter, CapEventCounter, CapFreqMeter, CapPwMeter),
    .valueRegister = 0x228,
    .registerStep = firstGeneration::kRegisterStep,
    .settings = kCounterSettings,
    .filter =
        {.enabled = 0xE8, .time = 0xEC, .codes = 2, .announced = 2, .scale = &firstGeneration::kFilterTimes},
};

#endif
