// The analog inputs of the RV-862: 24 bits, 4 channels, all sampled at the same time.
#ifndef RV862_ANALOG_INPUT_H
#define RV862_ANALOG_INPUT_H

#include "drivers/common/analog/ai_module.h"
#include "drivers/common/analog/input_ranges.h"
#include "drivers/common/analog/vibration_inputs.h"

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
};

constexpr uint32_t kClockSources[] = {SignalInternalClock};
constexpr uint32_t kTriggerSources[] = {SignalNone, SignalExternalTrigger0,
                                        SignalAuxiliaryTrigger0}; // beside the channels

constexpr BufferedInputSpec kClockedInputs = {
    .settings = kVibrationSettings,
    .state = {.settings = 0x48, .state = 0xD4, .length = 0xD8, .overrun = 0xE8, .events = 0x7264},
    .records = {.records = 0x104,
                .record = kStampedRecord,
                .timeStamp = {.tick = 1e-8, .origin = 0x18, .hostTime = 0x20},
                .current = 0xF4,
                .recordCount = 0xF0,
                .position = 0xE4,
                .stopCount = 0xFC},
    .kernelRing = true,
    .sizing = {.repeats = RingRepeats::UpToCycles},
    .settlingTime = 100'000,
    .clockSources = kClockSources,
    .clock = {.lowest = 1e3, .highest = 192e3, .shared = false},
    .synthesizer = vibrationClock(kVibrationBands),
    .triggers = {.sources = {kTriggerSources, kTriggerSources},
                 .hysteresisLimit = 0.0039,
                 .scale = {.codesPerHysteresis = 65535 / 0.0039},
                 .levelBits = 24},
};

#endif
