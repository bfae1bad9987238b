// The two counters of the RV-302 and RV-318 have fixed roles: one counts events or measures a frequency, the
// other is a timer. Their time base has 48 MHz.
#ifndef RV302_COUNTERS_H
#define RV302_COUNTERS_H

#include "drivers/common/counter/counter_module.h"

constexpr uint32_t kMeter = 0;
constexpr uint32_t kTimer = 1;

constexpr Conversion kTimerFrequency = {
    .lowest = {0.1, 239'999'999},
    .highest = {12e6, 1},
    .toCode = [](double hertz) { return 48e6 / (2 * hertz) - 1; },
    .toValue = [](double divider) { return std::min(48e6 / (2 * divider + 2), 12e6); },
};

// clang-format off
constexpr CounterSetting kCounterSettings[] = {
    {CFG_EcClkPolarityOfCounters, 0x6120, onlyAt<kMeter, kPolarity>},
    {CFG_TmrFrequencyOfCounters,  0x6128, kTimerFrequency},
    {CFG_TmrOutSignalOfCounters,  0x6130, onlyAt<kTimer, kPulse>},
};
// clang-format on

constexpr EventRow kCounterEvents[] = {{EvtCntTimer1, 13}};

constexpr CounterSpec kCounters = {
    .counters = 2,
    .functions = functions(CapEventCounter, CapTimerPulse, CapFreqMeter),
    .settings = kCounterSettings,
    .events = {0x6140, kCounterEvents},
};

class Rv302Counters : public CounterModule {
public:
    using CounterModule::CounterModule;

    ErrorCode EcRead(uint32_t first, uint32_t count, uint32_t* value) override;
    ErrorCode FmRead(uint32_t first, uint32_t count, double* hertz) override;

private:
    ErrorCode checkStart(CounterCapability function, uint32_t first, uint32_t count) const override;
    ErrorCode accessProperty(const PropertyAccess& access) override;
};

#endif
