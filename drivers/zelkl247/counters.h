// The counter of the KL-247: it neither measures nor modulates pulse widths.
#ifndef KL247_COUNTERS_H
#define KL247_COUNTERS_H

#include "drivers/common/counter/collecting_counters.h"

// clang-format off
constexpr CounterSetting kCounterSettings[] = {
    {CFG_EcClkPolarityOfCounters,      49780, kPolarity},
    {CFG_EcGatePolarityOfCounters,     49784, kPolarity},
    {CFG_EcGateEnabledOfCounters,      49788, kOnOrOff},
    {CFG_OsClkSourceOfCounters,        49792, collecting::oneShotClock<>},
    {CFG_OsDelayCountOfCounters,       49796, kAtLeastOne},
    {CFG_OsClkPolarityOfCounters,      49800, kPolarity},
    {CFG_OsOutSignalOfCounters,        49804, oneOf<PositivePulse>},
    {CFG_OsGateSourceOfCounters,       49808, kOwnGateOrNone},
    {CFG_OsGatePolarityOfCounters,     49812, kPolarity},
    {CFG_TmrFrequencyOfCounters,       49816, collecting::kTimerFrequency},
    {CFG_TmrOutSignalOfCounters,       49824, oneOf<PositivePulse>},
    {CFG_TmrGatePolarityOfCounters,    49828, kPolarity},
    {CFG_TmrGateEnabledOfCounters,     49832, kOnOrOff},
    {CFG_FmMethodOfCounters,           49836, collecting::kMethod},
    {CFG_FmCollectionPeriodOfCounters, 49840, collecting::kCollectionPeriod},
};
// clang-format on

constexpr EventRow kCounterEvents[] = {{EvtCntTimer0, 36}, {EvtCntOneShot0, 37}};

constexpr CounterSpec kCounters = {
    .counters = 1,
    .functions = functions(CapEventCounter, CapOneShot, CapTimerPulse, CapFreqMeter),
    .valueRegister = 0x484,
    .settings = kCounterSettings,
    .filter = {.enabled = 49777,
               .time = 49776,
               .codes = 1,
               .codeSize = 1,
               .announced = 1,
               .scale = &kTimesFrom25,
               .readsBytes = true},
    .events = {50016, kCounterEvents},
};

constexpr MeasurementSpec kMeasurement = {.periodRegister = 0x478, .collection = 49860};

#endif
