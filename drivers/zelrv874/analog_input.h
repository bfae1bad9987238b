// The analog inputs of the RV-874: 16 bits, 8 differential channels.
#ifndef RV874_ANALOG_INPUT_H
#define RV874_ANALOG_INPUT_H

#include "drivers/common/analog/ai_module.h"

constexpr VRG_INFO kInputRanges[] = {
    {V_Neg10To10, 0, -10, 10},
    {mA_0To20, 1, -20, 20},
};

constexpr AiSpec kInputs = {
    .channels = 8,
    .ranges = kInputRanges,
    .currentFromZero = true,
    .codeMask = 0xFFFF,
    .codeBits = 16,
    .countWritten = Success,
    .channelCount = 68,
    .connection = {52, values(ConnectionDifferential)},
    .gain = {60},
    .autoConvert = {.rate = 72, .divider = 84, .clockSource = 80, .start = 88, .count = 92, .mask = 96},
};

constexpr uint32_t kClockSources[] = {SignalInternalClock};

constexpr BufferedInputSpec kClockedInputs = {
    .settings = {.size = 48, .commandWord = 0},
    .state = {.settings = 104, .state = 156, .length = 164, .overrun = 196, .events = 256},
    .pointers = {.written = 184,
                 .taken = 188,
                 .wrapped = 192,
                 .startSeconds = 212,
                 .startTicks = 204,
                 .timeStamp = {.tick = 1.500000015e-8, .origin = 36, .hostTime = 44}},
    .kernelRing = true,
    .sizing = {.repeats = RingRepeats::UpToCycles},
    .clockSources = kClockSources,
    .clock = {.lowest = 1,
              .highest = 200e3,
              .timeBase = 40e6,
              .divider = 28,
              .lessOne = false,
              .wholeHighest = true},
    .otherCycles = ErrorPropNotSpted,
};

#endif
