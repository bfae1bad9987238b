// The analog inputs of the KL-980U: 12 bits, 32 single-ended or 16 differential channels.
#ifndef KL980_ANALOG_INPUT_H
#define KL980_ANALOG_INPUT_H

#include "drivers/common/analog/ai_module.h"
#include "drivers/common/analog/input_ranges.h"

constexpr AiSpec kInputs = {
    .channels = 32,
    .paired = true,
    .pairTest = PairTest::PairByPair,
    .ranges = kMultifunctionRanges,
    .codeMask = 0xFFF00000,
    .sampleRegisters = {.first = 0x154, .step = 4},
    .countWritten = Success,
    .channelCount = 0x9C,
    .connection = {0x5C, values(ConnectionSingleEnded, ConnectionDifferential)},
    .gain = {0x7C},
};

constexpr uint32_t kClockSources[] = {SignalInternalClock, SignalExternalClock};

constexpr BufferedInputSpec kClockedInputs = {
    .settings = {.size = 88},
    .state = {.settings = 0xA0, .state = 0xFC, .length = 0x100, .overrun = 0x118, .events = 0x613C},
    .records = {.records = 0x138, .current = 0x124, .recordCount = 0x120, .hold = 0x108, .unit = 0x10C},
    .clockSources = kClockSources,
    .clock = {.lowest = 0.05, .highest = 500e3, .timeBase = 40e6, .divider = 28, .wholeHighest = true},
    .otherCycles = ErrorPropReadOnly,
};

#endif
