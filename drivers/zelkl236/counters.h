// The three counters of the KL-236.
#ifndef KL236_COUNTERS_H
#define KL236_COUNTERS_H

#include "drivers/common/counter/collecting_counters.h"

// Both phases are a tick of 40 MHz longer than the code says.
constexpr Conversion kTimerFrequency = {
    .lowest = {0.01, 1'999'999'999},
    .highest = {10e6, 1},
    .toCode = [](double hertz) { return 40e6 / (2 * hertz) - 1; },
    .toValue = [](double code) { return std::clamp(40e6 / (2 * code + 2), 0.01, 10e6); },
};

// Times below the unit get its code, down to the shortest without a warning.
constexpr DoublingTimes
    kCounterBlockTimes({.unit = 25e-6, .shortest = 7e-6, .longest = 105, .roundedTop = true});

constexpr WordRule kOneShotClock =
    collecting::oneShotClock<SignalOnboardClock0 + 6, SignalCounterClock0 + 1, SignalCounterClock0 + 2>;
constexpr WordRule kOneShotGate =
    oneOf<SignalNone, SignalCounterGate0, SignalCounterGate0 + 1, SignalCounterGate0 + 2>;

// clang-format off
constexpr CounterSetting kCounterSettings[] = {
    {CFG_EcClkPolarityOfCounters,      49996, kPolarity},
    {CFG_EcGatePolarityOfCounters,     50008, kPolarity},
    {CFG_EcGateEnabledOfCounters,      50020, kOnOrOff},
    {CFG_OsClkSourceOfCounters,        50032, kOneShotClock},
    {CFG_OsDelayCountOfCounters,       50044, kAnyValue},
    {CFG_OsClkPolarityOfCounters,      50056, kPolarity},
    {CFG_OsOutSignalOfCounters,        50068, kPulse},
    {CFG_OsGateSourceOfCounters,       50080, kOneShotGate},
    {CFG_OsGatePolarityOfCounters,     50092, kPolarity},
    {CFG_TmrFrequencyOfCounters,       50104, kTimerFrequency},
    {CFG_TmrGatePolarityOfCounters,    50116, kAnyValue},
    {CFG_TmrGateEnabledOfCounters,     50128, kOnOrOff},
    {CFG_TmrOutSignalOfCounters,       50140, kPulse},
    {CFG_FmCollectionPeriodOfCounters, 50152, collecting::kCollectionPeriod},
    {CFG_FmMethodOfCounters,           50164, collecting::kMethod},
    {CFG_PoHiPeriodOfCounters,         50188, collecting::kPulseTime},
    {CFG_PoLoPeriodOfCounters,         50200, collecting::kPulseTime},
    {CFG_PoOutSignalOfCounters,        50212, kPulse},
    {CFG_PoOutCountOfCounters,         50224, kAnyValue},
    {CFG_PoGatePolarityOfCounters,     50236, kPolarity},
    {CFG_PoGateEnabledOfCounters,      50248, kOnOrOff},
};
// clang-format on

constexpr EventRow kCounterEvents[] = {{EvtCntTimer0, 36, 3}, {EvtCntOneShot0, 39, 3}};

constexpr CounterSpec kCounters = {
    .counters = 3,
    .functions = collecting::kAllFunctions,
    .valueRegister = 0x490,
    .registerStep = collecting::kRegisterStep,
    .settings = kCounterSettings,
    .filter = {.enabled = 49991,
               .time = 49988,
               .codes = 3,
               .codeSize = 1,
               .announced = 1,
               .scale = &kCounterBlockTimes,
               .readsBytes = true},
    .events = {50768, kCounterEvents},
};

constexpr MeasurementSpec kMeasurement = {.periodRegister = 0x484, .collection = 50276, .missingTicks = 1};

#endif
