// The analog outputs of the KX-655 and QD-655: 2 channels of 12 bits.
#ifndef KX655_ANALOG_OUTPUT_H
#define KX655_ANALOG_OUTPUT_H

#include "drivers/common/analog/first_generation_outputs.h"

constexpr AoSpec kOutputs = cardOutputs(12, kFirstGenerationOutputRegisters, 0x180);

constexpr BufferedOutputSpec kClockedOutputs = {
    .settings = firstGenerationOutputSettings(124),
    .state = cardOutputState(0x1C8, 0x1AC, 0x3D8),
    .clock = firstGenerationOutputClock(500e3),
    .triggers = kFirstGenerationOutputTriggers<44>,
};

class Kx655Outputs final : public FirstGenerationOutputs {
public:
    using FirstGenerationOutputs::FirstGenerationOutputs;

private:
    ErrorCode put(Scan scan, const uint32_t* samples) override
    {
        using enum OutputPacer;
        const uint32_t control = read(Control);
        write(Load, 0);
        write(ClockGate, 0);
        write(Restart, 0xF00);
        write(TriggerGate, 0);
        write(Enable, 1);
        write(ScanGate, 0);
        write(SectionGate, 0);
        const ErrorCode result = FirstGenerationOutputs::put(scan, samples);
        write(Control, control & ~kOutputByClock);
        write(Load, 1);
        return result;
    }
};

#endif
