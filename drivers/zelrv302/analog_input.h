// The analog inputs of the RV-302, 12 bits, and the RV-318, 16 bits: 16 single-ended or 8 differential
// channels.
#ifndef RV302_ANALOG_INPUT_H
#define RV302_ANALOG_INPUT_H

#include "drivers/common/analog/ai_module.h"
#include "drivers/common/analog/input_ranges.h"

constexpr AiSpec inputs(uint32_t bits, std::span<const VRG_INFO> ranges)
{
    return {
        .channels = 16,
        .paired = true,
        .ranges = ranges,
        .sampleSize = 2,
        .codeMask = (1u << bits) - 1,
        .codeBits = bits,
        .countWritten = Success,
        .channelCount = 0x3C,
        .connection = {0x1C, values(ConnectionSingleEnded, ConnectionDifferential)},
        .gain = {0x2C},
    };
}
constexpr AiSpec kInputs302 = inputs(12, std::span(kMultifunctionRanges).first(5));
constexpr AiSpec kInputs318 = inputs(16, kMultifunctionRanges);

constexpr uint32_t kClockSources[] = {SignalInternalClock, SignalExternalClock};

constexpr BufferedInputSpec clockedInputs(double highestRate)
{
    return {
        .settings = {.size = 48},
        .state = {.settings = 0x40, .state = 0x74, .length = 0x78, .overrun = 0x88, .events = 0x6140},
        .records =
            {.records = 0xA4, .current = 0x94, .recordCount = 0x90, .position = 0x84, .stopCount = 0x9C},
        .sampleSize = 2,
        .kernelRing = true,
        .sizing = {.maxSamples = 0xF00000, .minSections = 4, .repeats = RingRepeats::UpToCycles},
        .clockSources = kClockSources,
        .clock = {.lowest = 0.05,
                  .highest = highestRate,
                  .timeBase = 10e6,
                  .divider = 28,
                  .lessOne = false,
                  .wholeHighest = true},
        .otherCycles = WarningPropValueNotSpted,
    };
}
constexpr BufferedInputSpec kClockedInputs302 = clockedInputs(150e3);
constexpr BufferedInputSpec kClockedInputs318 = clockedInputs(200e3);

#endif
