// The analog outputs of the KL-236: 2 channels of 12 bits.
#ifndef KL236_ANALOG_OUTPUT_H
#define KL236_ANALOG_OUTPUT_H

#include "drivers/common/analog/output_ranges.h"
#include "drivers/common/analog/pci_outputs.h"

constexpr AoSpec kOutputs = {
    .channels = 2,
    .highestCode = 0xFFF,
    .codeShift = 20,
    .registers = {.first = 0x2F4, .step = 4, .unusedBits = 0xFFFFF},
    .ranges = kCardOutputRanges,
    .gains = 0x610C,
    .gainSize = 4,
    .references = {.unipolar = 0x6114, .bipolar = 0x611C, .ofChannels = 0x6124},
    .getMap = WrongChannel::MeansLast,
    .setMap = WrongChannel::MeansLast,
};

constexpr BufferedOutputSpec kClockedOutputs = {
    .settings = kLongPciOutputSettings,
    .state = cardOutputState(0x6134, 0x6190, 0xC660),
    .clock = pciOutputClock(1e6),
    .triggers =
        {
            .at = {52, kAbsent},
            .sources = {{SignalNone, SignalExternalTrigger0}},
            .actions = {TriggerStarts, TriggerStops},
            .level = 20,
            .longestDelay = 0xFFFFFF,
            .signedDelay = true,
            .delayAsWritten = true,
        },
};

#endif
