// The counter of the KL-258-BE.
#ifndef KL258_COUNTERS_H
#define KL258_COUNTERS_H

#include "drivers/common/counter/collecting_counters.h"

// clang-format off
constexpr CounterSetting kCounterSettings[] = {
    {CFG_EcClkPolarityOfCounters,      25252, kPolarity},
    {CFG_EcGatePolarityOfCounters,     25256, kPolarity},
    {CFG_EcGateEnabledOfCounters,      25260, kOnOrOff},
    {CFG_OsClkSourceOfCounters,        25264, collecting::oneShotClock<>},
    {CFG_OsDelayCountOfCounters,       25268, kAtLeastOne},
    {CFG_OsClkPolarityOfCounters,      25272, kPolarity},
    {CFG_OsOutSignalOfCounters,        25276, kPulse},
    {CFG_OsGateSourceOfCounters,       25280, kOwnGateOrNone},
    {CFG_OsGatePolarityOfCounters,     25284, kPolarity},
    {CFG_TmrFrequencyOfCounters,       25288, collecting::kTimerFrequency},
    {CFG_TmrGatePolarityOfCounters,    25296, kAnyValue},
    {CFG_TmrGateEnabledOfCounters,     25300, kOnOrOff},
    {CFG_TmrOutSignalOfCounters,       25304, kPulse},
    {CFG_FmCollectionPeriodOfCounters, 25308, collecting::kCollectionPeriod},
    {CFG_FmMethodOfCounters,           25312, collecting::kMethod},
    {CFG_FmTimeupOfCounters,           25316, collecting::kTimeUp},
    {CFG_PoHiPeriodOfCounters,         25324, collecting::kPulseTime},
    {CFG_PoLoPeriodOfCounters,         25328, collecting::kPulseTime},
    {CFG_PoOutSignalOfCounters,        25332, kPulse},
    {CFG_PoOutCountOfCounters,         25336, kAnyValue},
    {CFG_PoGatePolarityOfCounters,     25340, kPolarity},
    {CFG_PoGateEnabledOfCounters,      25344, kOnOrOff},
};
// clang-format on

constexpr EventRow kCounterEvents[] = {{EvtCntTimer0, 32}, {EvtCntOneShot0, 33}};

constexpr CounterSpec kCounters = {
    .counters = 1,
    .functions = collecting::kAllFunctions,
    .valueRegister = 0x318,
    .settings = kCounterSettings,
    .filter = {.enabled = 25249,
               .time = 25248,
               .codes = 1,
               .codeSize = 1,
               .announced = 1,
               .scale = &kTimesFrom25,
               .readsBytes = true},
    .events = {25520, kCounterEvents},
};

constexpr MeasurementSpec kMeasurement = {
    .periodRegister = 0x30C, .collection = 25364, .missingTicks = 1, .noticesSilence = true};

class Kl258Counter : public CollectingCounters {
public:
    using CollectingCounters::CollectingCounters;

    // Any range stands for the one counter.
    ErrorCode PiStart(uint32_t, uint32_t count) override { return start(CapPwMeter, 0, std::min(count, 1u)); }
};

#endif
