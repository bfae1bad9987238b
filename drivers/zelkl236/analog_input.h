// The analog inputs of the KL-236: 12 bits, 16 single-ended or 8 differential channels.
#ifndef KL236_ANALOG_INPUT_H
#define KL236_ANALOG_INPUT_H

#include "drivers/common/analog/ai_module.h"
#include "drivers/common/analog/input_ranges.h"
#include "drivers/common/clocked/record_ring.h"

constexpr AiSpec kInputs = {
    .channels = 16,
    .pairs = Pairs::ValuesTestedFirst,
    .ranges = kPciInputRanges,
    .codeMask = 0xFFF00000,
    .codeBits = 32,
    .sampleRegisters = {.first = 0x154, .step = 4},
    .channelCount = 0x6C,
    .connection = {0x4C, values(ConnectionSingleEnded, ConnectionDifferential)},
    .gain = {0x5C},
    .triggerLevel = {.value = 20,
                     .code = 16,
                     .bounds = Bounds{-10, 10},
                     .scale = {255 / 2.0, 255 / 20.0, 255}},
};

constexpr SignalDrop kClockSources[] = {SignalInternalClock, SignalExternalClock};
constexpr SignalDrop kTriggerSources[] = {SignalNone, SignalAnalogTrigger0, SignalExternalTrigger0};

constexpr RecordRingLayout kInputRecords = {
    .table = 0x104,
    .entries = 1024,
    .record = kPlainRecord,
    .current = 0xF0,
    .recordCount = 0xEC,
    .hold = 0xD4,
    .unit = 0xD8,
};

constexpr BufferedInputSpec kClockedInputs = {
    .kind = kAnalogInput,
    .settings = pciInputSettings(84, 48),
    .state = {.settings = 0x70, .state = 0xC8, .length = 0xCC, .overrun = 0xE4, .events = 0xC650},
    .sampleSize = 4,
    .ring = RingMemory::Process,
    .progress = progress<RecordRing, kInputRecords>,
    .sizing = {.mostSamples = 0x780000, .repeats = repeatForASecond},
    .clockSources = kClockSources,
    .clock = {.rates = {0.05, 1e6},
              .sharing = RateSharing::WholeRates,
              .timeBase = 40e6,
              .divider = 28,
              .lessOne = true},
    .oneCycle = true,
    .triggers = {.sources = {kTriggerSources}, .delay = DelayCount::Signed},
};

#endif
