// The two counters of the multifunction cards of the first generation, on which a program can also choose the
// time over which a frequency is counted.
#ifndef FIRST_GENERATION_MEASUREMENT_H
#define FIRST_GENERATION_MEASUREMENT_H

#include <math.h>

#include "drivers/common/counter/first_generation_counters.h"
#include "drivers/common/device/first_generation_events.h"

namespace firstGeneration {

// In milliseconds. The card takes the next longer one that it has.
constexpr Conversion kCollectionPeriod = {
    .lowest = {15.625, 0},
    .highest = {2000, 7},
    .toCode = [](double period) { return ceil(log2(period / 15.625)); },
    .toValue = [](double exponent) { return 15.625 * exp2(exponent); },
};

// The settings stand in the block from `at` on.
constexpr auto multifunctionSettings(uint32_t at, ErrorCode timerBeyondLimits)
{
    Conversion timerFrequency = kTimerFrequency;
    timerFrequency.beyondLimits = timerBeyondLimits;
    // clang-format off
    return std::to_array<CounterSetting>({
        {CFG_EcClkPolarityOfCounters,      at + 0x00, kPolarity},
        {CFG_EcGatePolarityOfCounters,     at + 0x08, kPolarity},
        {CFG_EcGateEnabledOfCounters,      at + 0x10, kOnOrOff},
        {CFG_OsClkSourceOfCounters,        at + 0x18, kOwnClock},
        {CFG_OsGateSourceOfCounters,       at + 0x20, ownOrSharedGate<>},
        {CFG_OsDelayCountOfCounters,       at + 0x28, kAtLeastOne},
        {CFG_OsClkPolarityOfCounters,      at + 0x30, kPolarity},
        {CFG_OsGatePolarityOfCounters,     at + 0x38, kPolarity},
        {CFG_OsOutSignalOfCounters,        at + 0x40, kPulse},
        {CFG_TmrFrequencyOfCounters,       at + 0x48, timerFrequency},
        {CFG_TmrGatePolarityOfCounters,    at + 0x50, kAnyValue},
        {CFG_TmrGateEnabledOfCounters,     at + 0x58, kOnOrOff},
        {CFG_TmrOutSignalOfCounters,       at + 0x60, kPulse},
        {CFG_FmCollectionPeriodOfCounters, at + 0x68, kCollectionPeriod},
        {CFG_FmMethodOfCounters,           at + 0x70, oneOf<FmAutomatic, FmCountCollection>},
        {CFG_PoHiPeriodOfCounters,         at + 0x80, kPulseTime},
        {CFG_PoLoPeriodOfCounters,         at + 0x88, kPulseTime},
        {CFG_PoGatePolarityOfCounters,     at + 0x90, kPolarity},
        {CFG_PoGateEnabledOfCounters,      at + 0x98, kOnOrOff},
        {CFG_PoOutSignalOfCounters,        at + 0xA0, kPulse},
    });
    // clang-format on
}

constexpr EventRow kMultifunctionEvents[] = {{EvtCntOneShot0, 19, 2}, {EvtCntTimer0, 21, 2}};

// The filter stands before the settings, the pending words stand behind them.
constexpr CounterSpec multifunctionCounters(std::span<const CounterSetting> settings)
{
    const uint32_t at = settings.front().offset;
    return {
        .counters = 2,
        .functions = kAllFunctions,
        .valueRegister = 0x428,
        .registerStep = kRegisterStep,
        .settings = settings,
        .filter = {.enabled = at - 0x0C,
                   .time = at - 0x08,
                   .codes = 2,
                   .announced = 2,
                   .scale = &kFilterTimes,
                   .readsBytes = true},
        .events = {at + 0x100, kMultifunctionEvents, kFirstGenerationEvents},
    };
}

} // namespace firstGeneration

class MultifunctionCounters : public FirstGenerationCounters {
public:
    using FirstGenerationCounters::FirstGenerationCounters;

private:
    double frequency(uint32_t counter, const Measurement& measured) const override
    {
        if (storedSetting(CFG_FmMethodOfCounters, counter) == FmCountCollection) {
            constexpr uint32_t kExponentMask = 0x1F;
            const uint32_t exponent =
                storedSetting(CFG_FmCollectionPeriodOfCounters, counter) & kExponentMask;
            return measured.edges * 0.5 * 1000 / firstGeneration::kCollectionPeriod.toValue(exponent);
        }
        return measured.hasOverflowed() && !measured.isFast() ? 0 : measured.frequency();
    }
};

#endif
