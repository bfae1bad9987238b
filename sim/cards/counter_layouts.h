// Counters that several families have in common.
#ifndef ZELK_SIM_COUNTER_LAYOUTS_H
#define ZELK_SIM_COUNTER_LAYOUTS_H

#include <array>

#include "sim/modules/counters.h"

namespace sim {

constexpr MeterModel firstGenerationMeter(uint32_t valueRegister)
{
    return {.kind = MeterModel::FirstGeneration, .value = valueRegister, .step = 0x100, .clock = 40e6};
}

constexpr PropertyId kMultifunctionCounterSettings[] = {
    CFG_EcClkPolarityOfCounters,   CFG_EcGatePolarityOfCounters,
    CFG_EcGateEnabledOfCounters,   CFG_OsClkSourceOfCounters,
    CFG_OsGateSourceOfCounters,    CFG_OsDelayCountOfCounters,
    CFG_OsClkPolarityOfCounters,   CFG_OsGatePolarityOfCounters,
    CFG_OsOutSignalOfCounters,     CFG_TmrFrequencyOfCounters,
    CFG_TmrGatePolarityOfCounters, CFG_TmrGateEnabledOfCounters,
    CFG_TmrOutSignalOfCounters,    CFG_FmCollectionPeriodOfCounters,
    CFG_FmMethodOfCounters,        kUnusedList,
    CFG_PoHiPeriodOfCounters,      CFG_PoLoPeriodOfCounters,
    CFG_PoGatePolarityOfCounters,  CFG_PoGateEnabledOfCounters,
    CFG_PoOutSignalOfCounters,
};

// Of the multifunction cards of the first generation.
constexpr CounterModel multifunctionCounters(uint32_t settings, uint32_t oneShotEvents)
{
    return {
        .counters = 2,
        .settings = settings,
        .order = kMultifunctionCounterSettings,
        .filter = {.enabled = settings - 12, .time = settings - 8, .codes = 2},
        .timer = {50e-9},
        .pulse = {50e-9},
        .meter = firstGenerationMeter(0x428),
        .timerEvents = oneShotEvents + 8,
        .oneShotEvents = oneShotEvents,
    };
}

// The settings of the later cards begin alike.
constexpr auto laterCounterSettings(auto... rest)
{
    return std::array{CFG_EcClkPolarityOfCounters,
                      CFG_EcGatePolarityOfCounters,
                      CFG_EcGateEnabledOfCounters,
                      CFG_OsClkSourceOfCounters,
                      CFG_OsDelayCountOfCounters,
                      CFG_OsClkPolarityOfCounters,
                      CFG_OsOutSignalOfCounters,
                      CFG_OsGateSourceOfCounters,
                      CFG_OsGatePolarityOfCounters,
                      CFG_TmrFrequencyOfCounters,
                      rest...};
}

} // namespace sim

#endif
