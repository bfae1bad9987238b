// The counters of the digital I/O cards: up to eight, as the kernel driver finds them.
#ifndef KXDIO_COUNTERS_H
#define KXDIO_COUNTERS_H

#include "drivers/common/counter/first_generation_counters.h"

// The KX-492 makes only slow pulses.
constexpr Conversion kTimerFrequency492 = {
    .lowest = {0.005, 4'000'000'000},
    .highest = {1000, 20'000},
    .toCode = firstGeneration::kTimerFrequency.toCode,
    .toValue = firstGeneration::kTimerFrequency.toValue,
};

constexpr Conversion kPulseTime492 = {
    .lowest = {0.0001, 2000},
    .highest = {200, 4'000'000'000},
    .toCode = firstGeneration::kPulseTime.toCode,
    .toValue = firstGeneration::kPulseTime.toValue,
};

constexpr WordRule kOneShotClock = ownOr<SignalCounterClock0, SignalSharedClock0, SignalSharedClock0 + 1,
                                         SignalSharedClock0 + 2, SignalOnboardClock0 + 4>;

// clang-format off
template <const Conversion& timerFrequency, const Conversion& pulseTime>
constexpr CounterSetting kCounterSettings[] = {
    {CFG_EcClkPolarityOfCounters,   0x698, kPolarity},
    {CFG_EcGatePolarityOfCounters,  0x6B8, kPolarity},
    {CFG_EcGateEnabledOfCounters,   0x6D8, kOnOrOff},
    {CFG_OsClkSourceOfCounters,     0x6F8, kOneShotClock},
    {CFG_OsGateSourceOfCounters,    0x718, firstGeneration::ownOrSharedGate<SignalNone>},
    {CFG_OsDelayCountOfCounters,    0x738, kAtLeastOne},
    {CFG_OsClkPolarityOfCounters,   0x758, kPolarity},
    {CFG_OsGatePolarityOfCounters,  0x778, kPolarity},
    {CFG_OsOutSignalOfCounters,     0x798, kPulse},
    {CFG_TmrFrequencyOfCounters,    0x7B8, timerFrequency},
    {CFG_TmrGatePolarityOfCounters, 0x7D8, kPolarity},
    {CFG_TmrGateEnabledOfCounters,  0x7F8, kOnOrOff},
    {CFG_TmrOutSignalOfCounters,    0x818, kPulse},
    {CFG_PoHiPeriodOfCounters,      0x898, pulseTime},
    {CFG_PoLoPeriodOfCounters,      0x8B8, pulseTime},
    {CFG_PoGatePolarityOfCounters,  0x8D8, kPolarity},
    {CFG_PoGateEnabledOfCounters,   0x8F8, kOnOrOff},
    {CFG_PoOutSignalOfCounters,     0x918, kPulse},
};
// clang-format on

constexpr EventRow kCounterEvents[] = {{EvtCntOneShot0, 37, 3}, {EvtCntTimer0, 45, 3}};

constexpr EventRow kEventsWithoutCounterHandle[] = {
    {.id = EvtPropertyChanged, .word = 0},
    {.id = EvtDiintChannel000, .word = 1, .count = 12, .idStep = 8, .wordStep = 3},
    {.id = EvtDiCosintPort000, .word = 2, .count = 12, .wordStep = 3},
    {.id = EvtDiPmintPort000, .word = 3, .count = 12, .wordStep = 3},
    {.id = EvtCntOneShot3, .word = 40, .count = 5},
    {.id = EvtCntTimer3, .word = 48, .count = 5},
};

constexpr uint32_t kCounterCount = 0x9C;

constexpr CounterSpec countersWith(std::span<const CounterSetting> settings)
{
    return {
        .counters = 8,
        .countAt = kCounterCount,
        .functions = firstGeneration::kAllFunctions,
        .valueRegister = 0x228,
        .registerStep = firstGeneration::kRegisterStep,
        .settings = settings,
        .filter = {.enabled = 0x670,
                   .time = 0x678,
                   .codes = 8,
                   .announced = 8,
                   .scale = &firstGeneration::kFilterTimes,
                   .readsBytes = true},
        .events = {0x9D8, kCounterEvents, kEventsWithoutCounterHandle},
    };
}

constexpr CounterSpec kCounters =
    countersWith(kCounterSettings<firstGeneration::kTimerFrequency, firstGeneration::kPulseTime>);
constexpr CounterSpec kCounters492 = countersWith(kCounterSettings<kTimerFrequency492, kPulseTime492>);

class KxdioCounters : public FirstGenerationCounters {
public:
    explicit KxdioCounters(DeviceModule& device);

    static bool arePresent(const DaqKernStub& kernel) { return kernel.read<uint32_t>(kCounterCount) != 0; }

private:
    ErrorCode accessProperty(const PropertyAccess& access) override;
};

#endif
