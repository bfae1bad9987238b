// The analog inputs of the RV-862: 24 bits, 4 channels, all sampled at the same time.
#ifndef RV862_ANALOG_INPUT_H
#define RV862_ANALOG_INPUT_H

#include "drivers/common/analog/input_ranges.h"
#include "drivers/common/analog/vibration_inputs.h"
#include "drivers/common/clocked/record_ring.h"

constexpr AiSpec kInputs = {
    .channels = 4,
    .ranges = kVibrationRanges,
    .codeMask = 0xFFFFFF,
    .codeBits = 24,
    .channelCount = 0x44,
    .connection = {0x34, values(ConnectionDifferential, ConnectionPseudoDifferential)},
    .gain = {0x38},
    .coupling = {0x3C, values(CouplingDirect, CouplingCapacitive)},
    .iepe = {0x40, values(IepeOff, IepeOn)},
    .triggerLevel = kVibrationLevel,
    .triggerHysteresis = kVibrationHysteresis,
};

constexpr SignalDrop kClockSources[] = {SignalInternalClock};
constexpr SignalDrop kTriggerSources[] = {SignalNone, SignalExternalTrigger0,
                                          SignalAuxiliaryTrigger0}; // beside the channels

constexpr Synthesizer kSynthesizer = vibrationClock(kVibrationBands);

constexpr RecordRingLayout kInputRecords = {
    .table = 0x104,
    .record = kStampedRecord,
    .timeBase = {.hostTime = 0x20, .origin = 0x18, .frequency = 100e6},
    .current = 0xF4,
    .recordCount = 0xF0,
    .position = 0xE4,
    .stopCount = 0xFC,
};

constexpr BufferedInputSpec kClockedInputs = {
    .kind = kAnalogInput,
    .settings = kVibrationSettings,
    .state = {.settings = 0x48, .state = 0xD4, .length = 0xD8, .overrun = 0xE8, .events = 0x7264},
    .settlingTime = 100'000,
    .sampleSize = 4,
    .ring = RingMemory::Kernel,
    .progress = progress<RecordRing, kInputRecords>,
    .sizing = {.mostSamples = 0x780000, .repeats = repeatUpToCycles},
    .clockSources = kClockSources,
    .clock = {.rates = {1e3, 192e3}},
    .triggers = {.sources = {kTriggerSources, kTriggerSources}, .delay = DelayCount::Signed},
};

#endif
