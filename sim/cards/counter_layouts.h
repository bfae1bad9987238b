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
