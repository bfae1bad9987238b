// The counters of the KX-492-BE and the KX-438-B. Both measure with 40 MHz; the pulses of the first come from
// a time base of 20 kHz.
#ifndef KX492B_COUNTERS_H
#define KX492B_COUNTERS_H

#include "drivers/common/counter/collecting_counters.h"
#include "drivers/zelkx492b/digital_lines.h" // whose filter has the same times

// ---------------------------------------------------------------------------------------------
// KX-492-BE

constexpr Conversion kTimerFrequency492 = {
    .lowest = {0.005, 3'999'998},
    .highest = {5000, 2},
    .toCode = [](double hertz) { return 20e3 / hertz - 1.5; },
    .toValue = [](double code) { return std::clamp(20e3 / (code + 2), 0.005, 5000.0); },
    .inHalves = true,
};

constexpr Conversion kPulseTime492 = {
    .lowest = {5e-5, 0},
    .highest = {214748, 0xFFFFE37F},
    .toCode = [](double seconds) { return seconds / 5e-5 - 1; },
    .toValue = [](double code) { return (code + 1) * 5e-5; },
};

// clang-format off
constexpr CounterSetting kCounterSettings492[] = {
    {CFG_EcClkPolarityOfCounters,      0x078, kPolarity},
    {CFG_EcGatePolarityOfCounters,     0x080, kPolarity},
    {CFG_EcGateEnabledOfCounters,      0x088, kOnOrOff},
    {CFG_OsClkSourceOfCounters,        0x090, kOwnClock},
    {CFG_OsDelayCountOfCounters,       0x098, kAtLeastOne},
    {CFG_OsClkPolarityOfCounters,      0x0A0, kPolarity},
    {CFG_OsOutSignalOfCounters,        0x0A8, kPulse},
    {CFG_OsGateSourceOfCounters,       0x0B0, kOwnGateOrNone},
    {CFG_OsGatePolarityOfCounters,     0x0B8, kPolarity},
    {CFG_TmrFrequencyOfCounters,       0x0C0, kTimerFrequency492},
    {CFG_TmrOutSignalOfCounters,       0x0D0, kPulse},
    {CFG_TmrGatePolarityOfCounters,    0x0D8, kPolarity},
    {CFG_TmrGateEnabledOfCounters,     0x0E0, kOnOrOff},
    {CFG_FmMethodOfCounters,           0x0E8, collecting::kMethod},
    {CFG_FmCollectionPeriodOfCounters, 0x0F0, collecting::kCollectionPeriod},
    {CFG_FmTimeupOfCounters,           0x0F8, collecting::kTimeUp},
    {CFG_PiTimeupOfCounters,           0x100, collecting::kTimeUp},
    {CFG_PoHiPeriodOfCounters,         0x108, kPulseTime492},
    {CFG_PoLoPeriodOfCounters,         0x110, kPulseTime492},
    {CFG_PoOutSignalOfCounters,        0x118, kPulse},
    {CFG_PoOutCountOfCounters,         0x120, kAnyValue},
    {CFG_PoGatePolarityOfCounters,     0x128, kPolarity},
    {CFG_PoGateEnabledOfCounters,      0x130, kOnOrOff},
};
// clang-format on

constexpr EventRow kCounterEvents492[] = {{EvtCntTimer0, 10, 2}, {EvtCntOneShot0, 12, 2}};

constexpr CounterSpec kCounters492 = {
    .counters = 2,
    .functions = collecting::kAllFunctions,
    .valueRegister = 0x378,
    .registerStep = collecting::kRegisterStep,
    .settings = kCounterSettings492,
    .filter = {.enabled = 0x75, .time = 0x74, .codes = 1, .codeSize = 1, .announced = 1, .scale = &kTimes492},
    .events = {0x28C, kCounterEvents492},
};

constexpr MeasurementSpec kMeasurement492 = {
    .periodRegister = 0x36C, .collection = 0x148, .noticesSilence = true};

class Kx492Counters : public CollectingCounters {
public:
    using CollectingCounters::CollectingCounters;

protected:
    PulseWidth pulseWidth(uint32_t counter) const override;
};

// ---------------------------------------------------------------------------------------------
// KX-438-B

// clang-format off
constexpr CounterSetting kCounterSettings438[] = {
    {CFG_EcClkPolarityOfCounters,      0x270, kPolarity},
    {CFG_EcGatePolarityOfCounters,     0x27C, kPolarity},
    {CFG_EcGateEnabledOfCounters,      0x288, kOnOrOff},
    {CFG_OsClkSourceOfCounters,        0x294, kOwnClock},
    {CFG_OsDelayCountOfCounters,       0x2A0, kAtLeastOne},
    {CFG_OsClkPolarityOfCounters,      0x2AC, kPolarity},
    {CFG_OsOutSignalOfCounters,        0x2B8, kPulse},
    {CFG_OsGateSourceOfCounters,       0x2C4, kOwnGateOrNone},
    {CFG_OsGatePolarityOfCounters,     0x2D0, kPolarity},
    {CFG_TmrFrequencyOfCounters,       0x2DC, collecting::kTimerFrequency},
    {CFG_TmrOutSignalOfCounters,       0x2F4, kPulse},
    {CFG_TmrGatePolarityOfCounters,    0x300, kPolarity},
    {CFG_TmrGateEnabledOfCounters,     0x30C, kOnOrOff},
    {CFG_FmMethodOfCounters,           0x318, collecting::kMethod},
    {CFG_FmCollectionPeriodOfCounters, 0x324, collecting::kCollectionPeriod},
    {CFG_FmTimeupOfCounters,           0x330, collecting::kTimeUp},
    {CFG_PoHiPeriodOfCounters,         0x33C, collecting::kPulseTime},
    {CFG_PoLoPeriodOfCounters,         0x348, collecting::kPulseTime},
    {CFG_PoOutSignalOfCounters,        0x354, kPulse},
    {CFG_PoOutCountOfCounters,         0x360, kAnyValue},
    {CFG_PoGatePolarityOfCounters,     0x36C, kPolarity},
    {CFG_PoGateEnabledOfCounters,      0x378, kOnOrOff},
    {CFG_PiTimeupOfCounters,           0x384, collecting::kTimeUp},
};
// clang-format on

constexpr EventRow kCounterEvents438[] = {{EvtCntTimer0, 60, 3}, {EvtCntOneShot0, 63, 3}};

constexpr CounterSpec kCounters438 = {
    .counters = 3,
    .functions = collecting::kAllFunctions,
    .valueRegister = 0x378,
    .registerStep = collecting::kRegisterStep,
    .settings = kCounterSettings438,
    .filter =
        {.enabled = 0x26D, .time = 0x26C, .codes = 1, .codeSize = 1, .announced = 1, .scale = &kTimesFrom32},
    .events = {0x58C, kCounterEvents438},
};

constexpr MeasurementSpec kMeasurement438 = {
    .periodRegister = 0x36C, .collection = 0x3A0, .missingTicks = 1, .noticesSilence = true};

class Kx438Counters : public Kx492Counters {
public:
    using Kx492Counters::Kx492Counters;

private:
    Measurement measure(uint32_t counter) const override;
    double fastFrequency(const Measurement& measured) const override;
};

#endif
