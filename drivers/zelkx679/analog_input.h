// The analog inputs of the KX-679 and QD-679: 16 bits, 16 single-ended or 8 differential channels.
#ifndef KX679_ANALOG_INPUT_H
#define KX679_ANALOG_INPUT_H

#include "drivers/common/analog/paced_ai_module.h"

constexpr AiSpec kInputs = {
    .channels = 16,
    .paired = true,
    .pairTest = PairTest::PairByPair,
    .ranges = kPacedInputRanges,
    .map = MapShape::LineOrCurrent,
    .codeMask = 0xFFFF0000,
    .sampleRegisters = {.page = 1, .first = 0, .step = 4},
    .countWritten = Success,
    .logicalMaps = true,
    .channelCount = 0x98,
    .connection = {0x78, values(ConnectionSingleEnded, ConnectionDifferential)},
    .gain = {0x88},
    .autoConvert = {.rate = 0x9C, .divider = 0xA8, .start = 0xAC, .count = 0xB0},
};

constexpr BufferedInputSpec clockedInputs(double highestRate)
{
    return {
        .settings = pacedInputSettings(0),
        .state = {.settings = 0xB4, .state = 0x148, .length = 0x150, .overrun = 0x170, .events = 0x3DC},
        .pointers = {.written = 0x164, .taken = 0x168, .wrapped = 0x16C, .startTime = 0x17C},
        .kernelRing = true,
        .sizing = {.repeats = RingRepeats::Once},
        .clockSources = kPacedClockSources,
        .clock = {.lowest = 0.0233, .highest = highestRate, .timeBase = 100e6},
        .scanWraps = true,
        .triggers =
            {
                .sources = {kPacedTriggerSources, kPacedTrigger1Sources},
                .levelLimit = 10,
                .hysteresisLimit = 0.00197,
                .hysteresisInForce = true,
                .scale = {65535 / 2.0, 65535 / 20.0, 65535, 255 / 0.00197},
            },
    };
}
constexpr BufferedInputSpec kClockedInputs = clockedInputs(5e6);
constexpr BufferedInputSpec kSlowClockedInputs = clockedInputs(1e6);

class Kx679Inputs : public PacedAiModule {
public:
    using PacedAiModule::PacedAiModule;

protected:
    bool isPacerRunning() const override;
    void startPacer(uint32_t row, uint32_t divider) override;
    void changePace(uint32_t divider) override;
};

#endif
