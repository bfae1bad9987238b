// The analog inputs of the KX-606-A and KX-606L-A: 16 or 8 channels of 18 bits that sample at the same time.
#ifndef KX606_ANALOG_INPUT_H
#define KX606_ANALOG_INPUT_H

#include "drivers/common/analog/ai_module.h"

constexpr VRG_INFO kInputRanges[] = {
    {V_Neg5To5, 0, -5, 5},     {V_Neg10To10, 4, -10, 10},   {V_Neg12pt5To12pt5, 5, -12.5, 12.5},
    {V_Neg20To20, 6, -20, 20}, {mA_Neg20To20, 16, -20, 20},
};

constexpr CalibrationReference kReferences[] = {
    {0, 10, -5}, {4, 20, -10}, {5, 20, -10}, {6, 20, -10}, {16, 40, -20},
};

constexpr AiSpec inputs(uint32_t channels)
{
    return {
        .channels = channels,
        .ranges = kInputRanges,
        .calibration = {.codes = 0x8C, .shift = 14, .references = kReferences},
        .filters = {25e3, 220e3},
        .codeMask = 0xFFFFC000,
        .sampleRegisters = {.first = 0x184, .step = 4},
        .readsWhileRunning = true,
        .channelCount = 0x10C,
        .connection = {0x5C},
        .gain = {0x6C},
        .bandwidth = {0x7C},
    };
}
constexpr AiSpec kInputs16 = inputs(16);
constexpr AiSpec kInputs8 = inputs(8);

constexpr uint32_t kClockSources[] = {SignalInternalClock, SignalExternalClock, SignalAuxiliaryClock};
constexpr uint32_t kTriggerSources[] = {SignalNone, SignalExternalTrigger0, SignalAuxiliaryTrigger2};
constexpr uint32_t kTrigger1Sources[] = {SignalNone, SignalExternalTrigger1, SignalAuxiliaryTrigger3};

constexpr BufferedInputSpec kClockedInputs = {
    .settings = {.size = 124,
                 .command = kAbsent,
                 .scanStart = 0,
                 .scanCount = 4,
                 .enabledChannels = 8,
                 .clockSource = 12,
                 .rate = 16,
                 .sectionLength = 28,
                 .sectionCount = 32,
                 .cycles = 36,
                 .sampleCount = 40,
                 .triggers = {44, 84}},
    .state = {.settings = 0x110, .state = 0x190, .length = 0x194, .overrun = 0x1A4, .events = 0x91CC},
    .records =
        {.records = 0x1C8,
         .record = {.size = 36, .flags = 4, .closed = 0x02000000, .offset = 16, .written = 20, .read = 28},
         .timeStamp = {.tick = 1e-8, .origin = 0x4C, .hostTime = 0x54},
         .current = 0x1C0,
         .last = 0x1C4,
         .recordCount = 0x1B8,
         .hold = 0x19C,
         .unit = 0x1A0},
    .sizing = {.repeats = RingRepeats::EveryCycle, .longestRecord = 0xFFFFFF},
    .clockSources = kClockSources,
    .clock = {.lowest = 0.01,
              .highest = 1e6,
              .timeBase = 40e6,
              .divider = 24,
              .shared = false,
              .internalOnly = true},
    .triggers = {.sources = {kTriggerSources, kTrigger1Sources},
                 .levelBits = 18,
                 .hysteresisBits = 10,
                 .quantized = QuantizedLevels::Read},
};

#endif
