// What the analog outputs of the first generation's multifunction cards have in common.
#ifndef FIRST_GENERATION_OUTPUTS_H
#define FIRST_GENERATION_OUTPUTS_H

#include "drivers/common/analog/buffered_ao_module.h"
#include "drivers/common/analog/card_outputs.h"

// The registers of their output clock. An instant write takes the outputs away from it.
enum class OutputPacer : uint32_t {
    Restart = 0x000,
    Load = 0x200,
    ClockGate = 0x210,
    TriggerGate = 0x21C,
    Control = 0x230,
    Enable = 0x234,
    ScanGate = 0x260,
    SectionGate = 0x264,
};

// In the control register
constexpr uint32_t kOutputRuns = 1;
constexpr uint32_t kOutputByClock = 0x33330100; // all that ties the outputs to clocks and triggers

constexpr OutputRegisters kFirstGenerationOutputRegisters = {.first = 0x274, .step = 4};

constexpr OutputSettingsLayout firstGenerationOutputSettings(uint32_t size)
{
    return {.size = size,
            .commandWord = 0,
            .clockSource = 12,
            .rate = 20,
            .divider = 28,
            .sectionLength = 32,
            .sampleCount = 40};
}

constexpr std::initializer_list<SignalDrop> kFirstGenerationOutputClocks = {SignalInternalClock,
                                                                            SignalExternalClock};

constexpr OutputClock firstGenerationOutputClock(double highestRate)
{
    return {.sources = kFirstGenerationOutputClocks,
            .rates = {0.0233, highestRate},
            .timeBase = 100e6,
            .lessOne = true};
}

template <uint32_t first>
constexpr OutputTriggers kFirstGenerationOutputTriggers = {
    .at = {first, first + 40},
    .sources = {{SignalNone, SignalExternalTrigger0}, {SignalNone, SignalExternalTrigger1}},
    .actions = {TriggerStarts},
    .delayAsWritten = true,
};

class FirstGenerationOutputs : public BufferedAoModule {
public:
    using BufferedAoModule::BufferedAoModule;

protected:
    uint32_t read(OutputPacer offset) const { return m_registers.read<uint32_t>(uint32_t(offset)); }
    void write(OutputPacer offset, uint32_t value) { m_registers.write(uint32_t(offset), value); }
};

#endif
