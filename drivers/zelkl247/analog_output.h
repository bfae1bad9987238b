// The analog outputs of the KL-247B and KL-247H: 2 channels of 16 bits.
#ifndef KL247_ANALOG_OUTPUT_H
#define KL247_ANALOG_OUTPUT_H

#include "drivers/common/analog/output_ranges.h"
#include "drivers/common/analog/pci_outputs.h"

constexpr AoSpec kOutputs = {
    .channels = 2,
    .highestCode = 0xFFFF,
    .codeShift = 16,
    .registers = {.first = 0x2EA, .step = 4, .upperHalf = true},
    .ranges = kCardOutputRanges,
    .gains = 0x60D8,
    .gainSize = 4,
    .references = 0x60E0,
    .getMap = WrongChannel::MeansLast,
    .setMap = WrongChannel::MeansLast,
};

constexpr BufferedOutputSpec kClockedOutputs = {
    .settings = {.size = 40,
                 .commandWord = 0x100,
                 .clockSource = 12,
                 .rate = 16,
                 .divider = 24,
                 .sectionLength = 28,
                 .sampleCount = 36},
    .state = cardOutputState(0x6100, 0x612C, 0xC370),
    .clock = pciOutputClock(1e6),
};

#endif
