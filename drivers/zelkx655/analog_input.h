// The analog inputs of the KX-655 and QD-655: 12 bits, 16 single-ended or 8 differential channels.
#ifndef KX655_ANALOG_INPUT_H
#define KX655_ANALOG_INPUT_H

#include "drivers/common/analog/paced_ai_module.h"

constexpr AiSpec kInputs = {
    .channels = 16,
    .paired = true,
    .pairTest = PairTest::PairByPair,
    .ranges = kPacedInputRanges,
    .map = MapShape::LineOrCurrent,
    .codeMask = 0xFFF00000,
    .sampleRegisters = {.page = 1, .first = 0, .step = 4},
    .countWritten = Success,
    .logicalMaps = true,
    .channelCount = 0x84,
    .connection = {0x64, values(ConnectionSingleEnded, ConnectionDifferential)},
    .gain = {0x74},
    .autoConvert = {.rate = 0x88, .divider = 0x94, .start = 0x98, .count = 0x9C},
};

constexpr BufferedInputSpec kClockedInputs = {
    .settings = pacedInputSettings(0x100),
    .state = {.settings = 0xA0, .state = 0x134, .length = 0x140, .overrun = 0x160, .events = 0x3C8},
    .pointers = {.written = 0x154,
                 .taken = 0x158,
                 .wrapped = 0x15C,
                 .startTime = 0x16C,
                 .unit = 0x148,
                 .anyCount = 0x144},
    .kernelRing = true,
    .sizing = {.repeats = RingRepeats::Once},
    .clockSources = kPacedClockSources,
    .clock = {.lowest = 0.0233, .highest = 800e3, .timeBase = 100e6},
    .scanWraps = true,
    .triggers =
        {
            .sources = {kPacedTriggerSources, kPacedTrigger1Sources},
            .hysteresisLimit = 0.00197,
            .hysteresisInForce = true,
            .delay = DelayCount::Unsigned,
            .scale = {4095 / 2.0, 4095 / 20.0, 4095},
        },
};

class Kx655Inputs : public PacedAiModule {
public:
    using PacedAiModule::PacedAiModule;

protected:
    bool isPacerRunning() const override;
    void startPacer(uint32_t row, uint32_t divider) override;
    void changePace(uint32_t divider) override;
};

#endif
