// The analog inputs of the KL-236: 12 bits, 16 single-ended or 8 differential channels.
#ifndef KL236_ANALOG_INPUT_H
#define KL236_ANALOG_INPUT_H

#include "drivers/common/analog/ai_module.h"
#include "drivers/common/analog/input_ranges.h"

constexpr AiSpec kInputs = {
    .channels = 16,
    .paired = true,
    .ranges = kMultifunctionRanges,
    .codeMask = 0xFFF00000,
    .sampleRegisters = {.first = 0x154, .step = 4},
    .countWritten = Success,
    .channelCount = 0x6C,
    .connection = {0x4C, values(ConnectionSingleEnded, ConnectionDifferential)},
    .gain = {0x5C},
};

constexpr uint32_t kClockSources[] = {SignalInternalClock, SignalExternalClock};
constexpr uint32_t kTriggerSources[] = {SignalNone, SignalAnalogTrigger0, SignalExternalTrigger0};

constexpr BufferedInputSpec kClockedInputs = {
    .settings = {.size = 84, .triggers = {48, kAbsent}, .trigger = {.level = 20, .hysteresis = kAbsent}},
    .state = {.settings = 0x70, .state = 0xC8, .length = 0xCC, .overrun = 0xE4, .events = 0xC650},
    .records = {.records = 0x104, .current = 0xF0, .recordCount = 0xEC, .hold = 0xD4, .unit = 0xD8},
    .clockSources = kClockSources,
    .clock = {.lowest = 0.05, .highest = 1e6, .timeBase = 40e6, .divider = 28, .wholeHighest = true},
    .otherCycles = WarningPropValueNotSpted,
    .triggers = {.sources = {kTriggerSources}, .levelLimit = 10, .scale = {255 / 2.0, 255 / 20.0, 255}},
};

#endif
