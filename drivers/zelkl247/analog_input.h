// The analog inputs of the KL-247 cards: 16 bits, 16 single-ended or 8 differential channels.
#ifndef KL247_ANALOG_INPUT_H
#define KL247_ANALOG_INPUT_H

#include "drivers/common/analog/ai_module.h"
#include "drivers/common/analog/input_ranges.h"

constexpr AiSpec kInputs = {
    .channels = 16,
    .paired = true,
    .ranges = kMultifunctionRanges,
    .codeMask = 0xFFFF0000,
    .sampleRegisters = {.first = 0x154, .step = 4},
    .countWritten = Success,
    .channelCount = 0x6C,
    .connection = {0x4C, values(ConnectionSingleEnded, ConnectionDifferential)},
    .gain = {0x5C},
};

constexpr uint32_t kClockSources[] = {SignalInternalClock, SignalExternalClock};

constexpr BufferedInputSpec clockedInputs(double highestRate)
{
    return {
        .settings = {.size = 48},
        .state = {.settings = 0x70, .state = 0xA4, .length = 0xA8, .overrun = 0xBC, .events = 0xC360},
        .records = {.records = 0xD8, .current = 0xC8, .recordCount = 0xC4, .unit = 0xB4},
        .clockSources = kClockSources,
        .clock = {.lowest = 0.05, .highest = highestRate, .timeBase = 40e6, .divider = 28},
        .otherCycles = WarningPropValueNotSpted,
    };
}
constexpr BufferedInputSpec kClockedInputs = clockedInputs(500e3);
constexpr BufferedInputSpec kFastClockedInputs = clockedInputs(1e6);

#endif
