// The analog inputs of the KODA-214, KODA-226, KODA-238 and KODA-253.
#ifndef KODA_ANALOG_INPUT_H
#define KODA_ANALOG_INPUT_H

#include "drivers/common/analog/burnout.h"
#include "drivers/common/device/device_module.h"
#include "drivers/zelkoda/clocked.h"
#include "drivers/zelkoda/routing.h"
#include "drivers/zelkoda/thermometers.h"

// ---------------------------------------------------------------------------------------------
// What clocked acquisition has in common. Its state stands in the block behind the settings in force.

constexpr InputSettingsLayout kInputSettings = {
    .size = 132,
    .command = FixedWord{0, 0x100},
    .scanStart = 4,
    .scanCount = 8,
    .enabledChannels = 12,
    .clockSource = 20,
    .rate = 28,
    .sectionLength = 36,
    .sectionCount = 40,
    .cycles = 44,
    .sampleCount = 48,
    .triggers = {52, 92},
};

template <uint32_t state, class Ring = RecordRing>
constexpr BufferedInputSpec clockedInputs(const SampleClock& clock)
{
    return {
        .kind = kAnalogInput,
        .settings = kInputSettings,
        .state = {.settings = state - 0x88,
                  .state = state,
                  .length = state + 0x04,
                  .overrun = state + 0x14,
                  .events = state + 0x702C},
        .sampleSize = 4,
        .ring = RingMemory::Process,
        .progress = progress<Ring, kInputRecords<state>>,
        .sizing = {.mostSamples = 0x780000, .repeats = repeatUpToCycles},
        .clockSources = kClockSources,
        .clock = clock,
        .triggers = {.sources = {kTrigger0Sources, kTrigger1Sources}, .delay = DelayCount::Signed},
    };
}

// A divider of the chassis's clock
constexpr SampleClock dividedClock(double highestRate)
{
    return {.rates = {kLowestRate, highestRate}, .divider = 16};
}

class KodaInputs : public AiModule {
public:
    KodaInputs(DeviceModule& device, const AiSpec& spec, const BufferedInputSpec& bufferedSpec)
        : AiModule(device, spec, bufferedSpec)
        , m_routing(*device.find<Routing>())
    {
    }

    // A device that several modules make together asks each of them.
    uint32_t BfdAiGetState() override { return m_buffered.state(); }
    uint64_t samplesPassed() const { return m_buffered.passed(); }

    void reload() override;
    void settingWritten(uint32_t offset, InputSettings& settings) override;
    ErrorCode completeSettings(InputSettings& send) const override;
    double timeBase() const override;

protected:
    // What the clock's words stand for.
    virtual double rateOf(const InputSettings& settings) const;

private:
    const Routing& m_routing;
};

// Modules that know a few rates by codes. They take the matching divider, too.
struct FixedRate {
    double rate; // samples a second; a list of them rises
    uint32_t code;
};

constexpr SampleClock fixedClock(std::span<const FixedRate> rates, double timeBase = 0)
{
    return {.rates = {rates.front().rate, rates.back().rate}, .timeBase = timeBase, .divider = 24};
}

class FixedRateInputs : public KodaInputs {
public:
    FixedRateInputs(DeviceModule& device, const AiSpec& spec, const BufferedInputSpec& bufferedSpec,
                    std::span<const FixedRate> rates)
        : KodaInputs(device, spec, bufferedSpec)
        , m_rates(rates)
    {
    }

    double setClock(double rate, const ScanCounts& counts, InputSettings& send) const override;

protected:
    double rateOf(const InputSettings& settings) const override;

private:
    const std::span<const FixedRate> m_rates;
};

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
    .calibration = {.codes = 0x44, .codeSize = 4, .shift = 8, .references = kReferences214},
    .codeMask = 0xFFFFFFFF,
    .codeBits = 32,
    .channelCount = 0x30,
    .connection = {0x34, values(ConnectionDifferential, ConnectionPseudoDifferential)},
    .gain = {0x38},
    .coupling = {0x3C, values(CouplingDirect, CouplingCapacitive)},
    .iepe = {0x40, values(IepeOff, IepeOn)},
    .triggerLevel = {.value = 24, .code = 16, .bits = 24, .readBack = ReadBack::AsCoded},
    .triggerHysteresis = codedHysteresis(16),
};

constexpr BurnoutLayout kBurnout214 = {
    .returnTypes = 0x64, .openValues = 0x74, .shortedValues = 0x94, .lastValues = 0xB4};

constexpr FixedRate kRates214[] = {
    {1e3, 5}, {2e3, 13}, {4e3, 21}, {8e3, 29}, {16e3, 28}, {32e3, 27}, {64e3, 26}, {128e3, 25}, {256e3, 24},
};

// A record that still grows can end within a scan, which is then kept back.
class WholeScanRing : public RecordRing {
public:
    using RecordRing::RecordRing;

    Read read(uint32_t wanted) const override;
};

constexpr BufferedInputSpec kClockedInputs214 = [] {
    BufferedInputSpec spec = clockedInputs<0x15C, WholeScanRing>(fixedClock(kRates214, 16.384e6));
    spec.state.events = 0x718C;
    return spec;
}();

class Koda214Inputs : public FixedRateInputs {
public:
    using FixedRateInputs::FixedRateInputs;

    static constexpr BlockRange kOwnSettings = kBurnout214.fields(kInputs214.channels);

    // Sensors that break during an acquisition signal an event.
    ErrorCode EventGetHandle(EventId id, HANDLE& handle) override;
    ErrorCode EventGetStatus(EventId id, EventStatus& status) override;
    ErrorCode EventClearFlag(EventId id, EventStatus& status) override;

    ErrorCode afterPrepare() override;

protected:
    ErrorCode property(const PropertyAccess& access) override;
    ErrorCode settingsTaken(const ChannelRequest& request) override;
    ErrorCode readChannels(uint32_t start, uint32_t count, void* raw, double* scaled) override;
    void drawMap(uint32_t channel, const VRG_INFO& range, SCALE_TABLE* table) const override;
    std::optional<uint32_t> comparedChannel(SignalDrop source) const override;

private:
    Burnout m_burnout{m_kernel, kBurnout214, *this};
};

// ---------------------------------------------------------------------------------------------
// KODA-226: 24 bits, 8 channels, for resistance thermometers

constexpr AiSpec kInputs226 = {
    .channels = 8,
    .ranges = kThermometerRanges,
    .calibration = {.codes = 0x64, .codeSize = 4, .shift = 8},
    .codeMask = 0xFFFFFFFF,
    .codeBits = 32,
    .channelCount = 0x30,
    .connection = {0x34, values(ConnectionDifferential, ConnectionPseudoDifferential)},
    .gain = {0x3C},
};

constexpr BurnoutLayout kBurnout226 = {.returnTypes = 0xA4, .openValues = 0xC4, .lastValues = 0x104};

constexpr BufferedInputSpec kClockedInputs226 = clockedInputs<0x1CC>(dividedClock(20e3));

class Koda226Inputs : public KodaInputs {
public:
    using KodaInputs::KodaInputs;

    // Several ranges share a gain code, so the plug-in keeps the `ValueRange` of each channel in the block.
    static constexpr BlockRange kRangeTypes = {0x44, kInputs226.channels * sizeof(ValueRange)};
    static constexpr BlockRange kBurnoutSettings = kBurnout226.fields(kInputs226.channels);

protected:
    ErrorCode property(const PropertyAccess& access) override;
    ErrorCode readChannels(uint32_t start, uint32_t count, void* raw, double* scaled) override;
    const VRG_INFO* rangeInForce(uint32_t channel) const override;
    void drawMap(uint32_t channel, const VRG_INFO& range, SCALE_TABLE* table) const override;

private:
    ErrorCode writeRanges(const PropertyAccess& access);

    Burnout m_burnout{m_kernel, kBurnout226, *this};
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
    .codeMask = 0xFFFFFFFF,
    .codeBits = 32,
    .channelCount = 0x30,
    .connection = {0x34, values(ConnectionDifferential)},
    .gain = {0x3C},
};

constexpr BufferedInputSpec kClockedInputs238 = clockedInputs<0xEC>(dividedClock(200e3));

class Koda238Inputs : public KodaInputs {
public:
    using KodaInputs::KodaInputs;

    // The clock makes whole scans, but its bounds are those of all scanned channels together.
    Bounds rateBounds(const ScanCounts& counts) const override
    {
        const Bounds& rates = m_bufferedSpec.clock.rates;
        return {rates.low / counts.scanned, rates.high / counts.scanned};
    }
};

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
    .filters = Bounds{.low = 25e3, .high = 220e3},
    .codeMask = 0xFFFFFFFF,
    .codeBits = 16,
    .channelCount = 0x30,
    .connection = {0x34, values(ConnectionDifferential)},
    .gain = {0x3C},
    .bandwidth = {0x44},
    .triggerLevel = {.value = 24, .code = 16, .bits = 16, .readBack = ReadBack::AsCoded},
    .triggerHysteresis = codedHysteresis(8),
};

constexpr BufferedInputSpec kClockedInputs253 = [] {
    BufferedInputSpec spec = clockedInputs<0xF4>(dividedClock(1e6));
    spec.sizing.mostSamples = 0xF00000;
    return spec;
}();

#endif
