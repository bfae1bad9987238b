// The analog inputs of the KODA-214, KODA-226, KODA-238 and KODA-253, all sampled at the same time.
#ifndef KODA_ANALOG_INPUT_H
#define KODA_ANALOG_INPUT_H

#include "drivers/common/analog/ai_module.h"
#include "drivers/common/device/device_module.h"
#include "drivers/zelkoda/routing.h"
#include "drivers/zelkoda/thermometers.h"

class KodaInputs : public AiModule {
public:
    KodaInputs(DeviceModule& device, const AiSpec& spec, const BufferedInputSpec& bufferedSpec)
        : AiModule(device, spec, bufferedSpec)
        , m_routing(*device.find<Routing>())
    {
    }

    // A device that several modules make together asks each of them.
    uint32_t BfdAiGetState() override { return m_buffered.state(); }

    // A module without a clock of its own takes the one that the chassis gives it.
    double timeBase() const override
    {
        const double own = AiModule::timeBase();
        return own != 0 ? own : m_routing.baseClock();
    }

private:
    const Routing& m_routing;
};

// ---------------------------------------------------------------------------------------------
// What clocked acquisition has in common. Its state stands in the block behind the settings in force.

constexpr uint32_t kInputClockSources[] = {SignalInternalClock, SignalChassisLine0, SignalChassisLine1};
// Beside these the channels, on the modules with comparators
constexpr uint32_t kInputTriggerSources[] = {SignalNone, SignalChassisLine0};
constexpr uint32_t kInputTrigger1Sources[] = {SignalNone, SignalChassisLine1};

constexpr InputSettingsLayout kInputSettings = {
    .size = 132,
    .clockSource = 20,
    .rate = 28,
    .sectionLength = 36,
    .sectionCount = 40,
    .cycles = 44,
    .sampleCount = 48,
    .triggers = {52, 92},
};

constexpr InputSettingsLayout kInputSettingsWithoutLevels = [] {
    InputSettingsLayout settings = kInputSettings;
    settings.trigger.level = kAbsent;
    settings.trigger.hysteresis = kAbsent;
    return settings;
}();

constexpr BufferedInputSpec clockedInputs(uint32_t state, const SampleClock& clock)
{
    return {
        .settings = kInputSettingsWithoutLevels,
        .state = {.settings = state - 0x88,
                  .state = state,
                  .length = state + 0x04,
                  .overrun = state + 0x14,
                  .events = state + 0x702C},
        .records = {.records = state + 0x2C,
                    .record = kStampedRecord,
                    .timeStamp = {.tick = 1e-8, .origin = 0x20, .hostTime = 0x28},
                    .current = state + 0x24,
                    .recordCount = state + 0x20,
                    .stopCount = state + 0x1C},
        .sizing = {.repeats = RingRepeats::UpToCycles},
        .clockSources = kInputClockSources,
        .clock = clock,
        .alwaysScans = true,
        .triggers = {.sources = {kInputTriggerSources, kInputTrigger1Sources}},
    };
}

// A divider of the chassis's clock
constexpr SampleClock dividedClock(double highestRate)
{
    return {.lowest = 0.02,
            .highest = highestRate,
            .divider = 16,
            .lessOne = false,
            .shared = false,
            .exact = true};
}

// ---------------------------------------------------------------------------------------------
// KODA-214: 24 bits, 4 channels, for voltages and sensors with excitation

constexpr VRG_INFO kRanges214[] = {
    {mV_Neg187pt5To187pt5, 0, -0.1875, 0.1875},
    {mV_Neg375To375, 1, -0.375, 0.375},
    {mV_Neg750To750, 2, -0.75, 0.75},
    {V_Neg1pt5To1pt5, 3, -1.5, 1.5},
    {V_Neg3To3, 4, -3, 3},
    {V_Neg6To6, 5, -6, 6},
    {V_Neg12To12, 6, -12, 12},
};

constexpr CalibrationReference kReferences214[] = {
    {0, 0.18, 0}, {1, 0.37, 0}, {2, 0.75, 0}, {3, 1.5, 0}, {4, 3, 0}, {5, 6, 0}, {6, 10, 0},
};

constexpr AiSpec kInputs214 = {
    .channels = 4,
    .ranges = kRanges214,
    .map = MapShape::FlatEnds,
    .calibration = {.codes = 0x44, .shift = 8, .references = kReferences214},
    .channelCount = 0x30,
    .connection = {0x34, values(ConnectionDifferential, ConnectionPseudoDifferential)},
    .gain = {0x38},
    .coupling = {0x3C, values(CouplingDirect, CouplingCapacitive)},
    .iepe = {.bytes = 0x40, .accepted = values(IepeOff, IepeOn), .settlingTime = 200'000},
    .burnout = {.returnTypes = 0x64, .openValues = 0x74, .shortedValues = 0x94, .lastValues = 0xB4},
};

constexpr FixedRate kRates214[] = {
    {1e3, 5}, {2e3, 13}, {4e3, 21}, {8e3, 29}, {16e3, 28}, {32e3, 27}, {64e3, 26}, {128e3, 25}, {256e3, 24},
};

constexpr BufferedInputSpec kClockedInputs214 = [] {
    BufferedInputSpec spec = clockedInputs(0x15C, {.lowest = 1e3,
                                                   .highest = 256e3,
                                                   .timeBase = 16.384e6,
                                                   .divider = 24,
                                                   .lessOne = false,
                                                   .shared = false,
                                                   .rates = kRates214,
                                                   .rateCode = 16});
    spec.settings = kInputSettings;
    spec.state.events = 0x718C;
    spec.records.wholeScans = true;
    spec.ringSettlingTime = 500'000;
    spec.triggers.levelBits = 24;
    spec.triggers.hysteresisBits = 16;
    spec.triggers.quantized = QuantizedLevels::Read;
    spec.triggers.leftAligned = true;
    return spec;
}();

class Koda214Inputs : public KodaInputs {
public:
    using KodaInputs::KodaInputs;

    // Sensors that break during an acquisition signal an event.
    ErrorCode EventGetHandle(EventId id, HANDLE& handle) override;
    ErrorCode EventGetStatus(EventId id, EventStatus& status) override;
    ErrorCode EventClearFlag(EventId id, EventStatus& status) override;

protected:
    BrokenSensors brokenSensors(const ChannelList& scan, const void* raw) override;
};

// ---------------------------------------------------------------------------------------------
// KODA-226: 24 bits, 8 channels, for resistance thermometers

constexpr AiSpec kInputs226 = {
    .channels = 8,
    .ranges = kThermometerRanges,
    .rangeTypes = 0x44,
    .thermometers = kThermometers,
    .calibration = {.codes = 0x64, .shift = 8},
    .channelCount = 0x30,
    .connection = {0x34, values(ConnectionDifferential, ConnectionPseudoDifferential)},
    .gain = {0x3C},
    .burnout = {.returnTypes = 0xA4, .openValues = 0xC4, .lastValues = 0x104},
};

constexpr BufferedInputSpec kClockedInputs226 = clockedInputs(0x1CC, dividedClock(20e3));

class Koda226Inputs : public KodaInputs {
public:
    using KodaInputs::KodaInputs;

protected:
    // Programs may write the levels of its triggers, which have none.
    ErrorCode ownProperty(const PropertyAccess& access) override
    {
        const bool isLevel = access.id == CFG_TriggerSourceLevel || access.id == CFG_Trigger1SourceLevel;
        return isLevel ? Success : ErrorPropNotSpted;
    }
};

// ---------------------------------------------------------------------------------------------
// KODA-238: 16 bits, 8 channels, for voltages and currents

constexpr VRG_INFO kRanges238[] = {
    {V_Neg10To10, 0, -10, 10},
    {mA_Neg20To20, 1, -20, 20},
};

constexpr AiSpec kInputs238 = {
    .channels = 8,
    .ranges = kRanges238,
    .calibration = {.codes = 0x44, .codeSize = 2, .shift = 16},
    .channelCount = 0x30,
    .connection = {0x34, values(ConnectionDifferential)},
    .gain = {0x3C},
};

constexpr BufferedInputSpec kClockedInputs238 = [] {
    SampleClock clock = dividedClock(200e3);
    clock.shared = true;
    clock.ofScans = true;
    return clockedInputs(0xEC, clock);
}();

// ---------------------------------------------------------------------------------------------
// KODA-253: 16 bits, 8 channels with filters, for voltages and currents

constexpr VRG_INFO kRanges253[] = {
    {V_Neg5To5, 8, -5, 5},      {V_Neg10To10, 9, -10, 10},   {V_Neg12pt5To12pt5, 10, -12.5, 12.5},
    {V_Neg20To20, 11, -20, 20}, {mA_Neg20To20, 25, -20, 20},
};

constexpr CalibrationReference kReferences253[] = {
    {8, 4.5, 0}, {9, 9, 0}, {10, 11.25, 0}, {11, 18, 0}, {25, 18, 0},
};

constexpr AiSpec kInputs253 = {
    .channels = 8,
    .ranges = kRanges253,
    .calibration = {.codes = 0x4C, .codeSize = 2, .references = kReferences253},
    .filters = {.low = 25e3, .high = 220e3},
    .codeBits = 16,
    .channelCount = 0x30,
    .connection = {0x34, values(ConnectionDifferential)},
    .gain = {0x3C},
    .bandwidth = {0x44},
};

constexpr BufferedInputSpec kClockedInputs253 = [] {
    BufferedInputSpec spec = clockedInputs(0xF4, dividedClock(1e6));
    spec.settings = kInputSettings;
    spec.sizing.maxSamples = 0xF00000;
    spec.triggers.levelBits = 16;
    spec.triggers.hysteresisBits = 8;
    spec.triggers.quantized = QuantizedLevels::Read;
    spec.triggers.leftAligned = true;
    return spec;
}();

#endif
