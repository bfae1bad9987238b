// The four counters of the HZ-730: pulse outputs that wait for a trigger, with a time base of 40 MHz.
#ifndef HZ730_COUNTERS_H
#define HZ730_COUNTERS_H

#include "drivers/common/counter/counter_module.h"
#include "drivers/zelhz730/digital_lines.h" // whose filter has the same times

constexpr Conversion kPulseTime = {
    .lowest = {2.5e-8, 0},
    .highest = {107.374182375, 0xFFFFFFFE},
    .toCode = [](double seconds) { return seconds / 2.5e-8 + 0.5 - 1; },
    .toValue = [](double code) { return (code + 1) * 2.5e-8; },
};

constexpr Conversion kTriggerDelay = {
    .lowest = {0, 0},
    .highest = {107.37, 4'294'800'000},
    .toCode = [](double seconds) { return seconds * 40e6; },
    .toValue = [](double ticks) { return ticks / 40e6; },
    .correctsCaller = true,
};

// clang-format off
constexpr CounterSetting kCounterSettings[] = {
    {CFG_PoHiPeriodOfCounters,          0x0CC, kPulseTime},
    {CFG_PoLoPeriodOfCounters,          0x0DC, kPulseTime},
    {CFG_PoOutSignalOfCounters,         0x0EC, kPulse},
    {CFG_PoOutCountOfCounters,          0x0FC, kAnyValue},
    {CFG_PoGateEnabledOfCounters,       0x10C, kOnOrOff},
    {CFG_PoGatePolarityOfCounters,      0x11C, kPolarity},
    {CFG_PoTriggerActionOfCounters,     0x12C, oneOf<TriggerStarts>},
    {CFG_PoTriggerSourceOfCounters,     0x13C, ownOr<SignalExternalTrigger0, SignalNone>},
    {CFG_PoTriggerEdgeOfCounters,       0x14C, oneOf<RisingEdge, FallingEdge, HighLevel, LowLevel>},
    {CFG_PoTriggerDelayCountOfCounters, 0x15C, kTriggerDelay},
};
// clang-format on

constexpr CounterSpec kCounters = {
    .counters = 4,
    .functions = functions(CapPlainCounter, CapPwModulator),
    .valueRegister = 0x26C,
    .registerStep = 0x80,
    .settings = kCounterSettings,
    .filter = {.enabled = 0xB8,
               .time = 0xBC,
               .codes = 4,
               .announced = 4,
               .scale = &kDigitalBlockTimes,
               .correctsCaller = true},
};

class Hz730Counters : public CounterModule {
public:
    using CounterModule::CounterModule;

    // The counters are all that a reset of this card is about.
    ErrorCode reset() override { return CtReset(0, m_count); }
};

#endif
