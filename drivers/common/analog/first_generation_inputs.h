// Analog inputs of the cards whose pacer converts a row of channels over and over, into a window that instant
// reads take the latest samples from. In clocked acquisition such a card has a scan clock, too.
#ifndef FIRST_GENERATION_INPUTS_H
#define FIRST_GENERATION_INPUTS_H

#include "drivers/common/analog/auto_convert.h"
#include "drivers/common/clocked/pointer_ring.h"

constexpr VRG_INFO kFirstGenerationInputRanges[] = {
    {V_Neg5To5, 0x00, -5, 5},
    {V_Neg2pt5To2pt5, 0x01, -2.5, 2.5},
    {V_Neg1pt25To1pt25, 0x02, -1.25, 1.25},
    {mV_Neg625To625, 0x03, -0.625, 0.625},
    {V_Neg10To10, 0x04, -10, 10},
    {V_0To10, 0x10, 0, 10},
    {V_0To5, 0x11, 0, 5},
    {V_0To2pt5, 0x12, 0, 2.5},
    {V_0To1pt25, 0x13, 0, 1.25},
    {mA_0To20, 0x80, -10, 10},
    {mA_4To20, 0x81, -10, 10},
};

// The signals that these cards take.
constexpr SignalDrop kFirstGenerationClockSources[] = {SignalInternalClock, SignalExternalClock};
constexpr SignalDrop kFirstGenerationTriggerSources[] = {SignalNone, SignalAnalogTrigger0,
                                                         SignalExternalTrigger0};
constexpr SignalDrop kFirstGenerationTrigger1Sources[] = {SignalNone, SignalAnalogTrigger1,
                                                          SignalExternalTrigger1};

// Clocked acquisition, whose settings differ in the command alone.
constexpr BufferedInputSpec firstGenerationInput(uint32_t command, const InputStateLayout& state,
                                                 MakeProgress progress, double highestRate, DelayCount delay)
{
    return {
        .kind = kAnalogInput,
        .settings = {.size = 144,
                     .command = FixedWord{0, command},
                     .scanStart = 4,
                     .scanCount = 8,
                     .clockSource = 28,
                     .rate = 32,
                     .sectionLength = 48,
                     .sectionCount = 52,
                     .cycles = 56,
                     .sampleCount = 60,
                     .triggers = {64, 104}},
        .state = state,
        .sampleSize = 4,
        .ring = RingMemory::Kernel,
        .progress = progress,
        .sizing = {.mostSamples = 0x780000, .repeats = repeatUpToCycles},
        .clockSources = kFirstGenerationClockSources,
        .clock = {.rates = {0.0233, highestRate}, .sharing = RateSharing::Even, .timeBase = 100e6},
        .scanWraps = true,
        .triggers = {.sources = {kFirstGenerationTriggerSources, kFirstGenerationTrigger1Sources},
                     .delay = delay},
    };
}

class FirstGenerationInputs : public AutoConvertInputs {
public:
    using AutoConvertInputs::AutoConvertInputs;

    double setClock(double rate, const ScanCounts& counts, InputSettings& send) const override;
    ErrorCode completeSettings(InputSettings& send) const override;

protected:
    // Registers of the pacer
    enum Register : uint32_t {
        Restart = 0x000,
        ClockGate = 0x100,
        TriggerGate = 0x110,
        ScanGate = 0x118,
        SectionGate = 0x11C,
        Control = 0x130,
        ChannelRow = 0x134, // first channel in bits 0 to 3, last one in bits 16 to 19
        Load = 0x13C,
        Enable = 0x160,
        ConversionDivider = 0x170,
        ScanDivider = 0x174,
    };
    void writeRegisters(std::initializer_list<std::pair<Register, uint32_t>> values);

    ErrorCode property(const PropertyAccess& access) override;
    ErrorCode readChannels(uint32_t start, uint32_t count, void* raw, double* scaled) override;
    void drawMap(uint32_t channel, const VRG_INFO& range, SCALE_TABLE* table) const override;

    virtual bool isPacerRunning() const = 0;
    // Lets the pacer convert the channels that `row` names.
    virtual void startPacer(uint32_t row, uint32_t divider) = 0;
    // Makes of a rate of the scan clock what the card does.
    virtual ErrorCode adjustScanRate(double& rate) const;

private:
    // The channels that the pacer converts
    struct Row {
        uint32_t first;
        uint32_t last;

        bool operator==(const Row&) const = default;
    };
    Row rowInForce() const;
    Row widened(const Row& row, const ChannelList& scan) const;
};

#endif
