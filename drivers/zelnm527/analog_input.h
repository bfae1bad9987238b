// The analog inputs of the NM-527 and NM-527L: 8 or 4 fast channels of 14 bits that sample at the same time.
#ifndef NM527_ANALOG_INPUT_H
#define NM527_ANALOG_INPUT_H

#include "drivers/common/analog/ai_module.h"

constexpr VRG_INFO kInputRanges[] = {
    {V_Neg5To5, 0, -5, 5},
    {V_Neg2pt5To2pt5, 1, -2.5, 2.5},
    {V_Neg1To1, 2, -1, 1},
    {mV_Neg500To500, 3, -0.5, 0.5},
};

constexpr AiSpec inputs(uint32_t channels)
{
    return {
        .channels = channels,
        .ranges = kInputRanges,
        .calibration = {.codes = 0x68, .shift = 2},
        .sampleSize = 2,
        .codeMask = 0xFFFC,
        .codeBits = 16,
        .sampleRegisters = {.first = 0x154, .step = 8},
        .readsWhileRunning = true,
        .channelCount = 0xA8,
        .connection = {0x58},
        .gain = {0x60},
    };
}
constexpr AiSpec kInputs8 = inputs(8);
constexpr AiSpec kInputs4 = inputs(4);

constexpr uint32_t kClockSources[] = {SignalInternalClock, SignalAuxiliaryClock};
constexpr uint32_t kTriggerSources[] = {SignalNone, SignalExternalTrigger0};
constexpr uint32_t kTrigger1Sources[] = {SignalNone, SignalExternalTrigger1};

constexpr BufferedInputSpec kClockedInputs = {
    .settings = {.size = 132,
                 .askedSectionLength = 36,
                 .sectionCount = 40,
                 .cycles = 44,
                 .sampleCount = 48,
                 .triggers = {52, 92}},
    .state = {.settings = 0xAC, .state = 0x134, .length = 0x138, .overrun = 0x150, .events = 0xB278},
    .records =
        {.records = 0x174,
         .record = {.size = 44, .flags = 4, .closed = 0x08000000, .offset = 20, .written = 28, .read = 36},
         .timeStamp = {.tick = 1e-8, .origin = 0x48, .hostTime = 0x50},
         .current = 0x164,
         .last = 0x168,
         .recordCount = 0x160,
         .hold = 0x140,
         .unit = 0x14C},
    .sampleSize = 2,
    .sizing = {.maxSamples = 0xF00000, .repeats = RingRepeats::ManyCycles, .shortestStopped = 2048},
    .clockSources = kClockSources,
    .clock = {.lowest = 0.005, .highest = 20e6, .timeBase = 20e6, .divider = 28, .shared = false},
    .scanCounts = ScanCounts::LowerPower,
    .sectionStep = 4,
    .triggers = {.sources = {kTriggerSources, kTrigger1Sources},
                 .hysteresisLimit = 0.0039,
                 .levelBits = 14,
                 .hysteresisBits = 6,
                 .quantized = QuantizedLevels::Sent},
};

#endif
