// The analog outputs of the KX-679 and QD-679: 2 channels of 16 bits.
#ifndef KX679_ANALOG_OUTPUT_H
#define KX679_ANALOG_OUTPUT_H

#include "drivers/common/analog/first_generation_outputs.h"

constexpr AoSpec kOutputs = cardOutputs(16, kFirstGenerationOutputRegisters, 0x190);

constexpr BufferedOutputSpec kClockedOutputs = {
    .settings = firstGenerationOutputSettings(128),
    .state = cardOutputState(0x1D8, 0x1BC, 0x3EC),
    .clock = firstGenerationOutputClock(3'030'303.03),
    .triggers = kFirstGenerationOutputTriggers<48>,
};

class Kx679Outputs final : public FirstGenerationOutputs {
public:
    using FirstGenerationOutputs::FirstGenerationOutputs;

    // What an event does not report reads 0.
    ErrorCode EventGetStatus(EventId id, EventStatus& status) override
    {
        status.General = {};
        return FirstGenerationOutputs::EventGetStatus(id, status);
    }

private:
    ErrorCode put(Scan scan, const uint32_t* samples) override
    {
        using enum OutputPacer;
        const uint32_t control = read(Control);
        write(ClockGate, 0);
        write(Restart, 0xFF00);
        write(TriggerGate, 0);
        write(Enable, 1);
        write(SectionGate, 0);
        write(ScanGate, 0);
        const ErrorCode result = FirstGenerationOutputs::put(scan, samples);
        write(Control, (control | kOutputRuns) & ~kOutputByClock);
        return result;
    }
};

#endif
