// The analog outputs of the KL-247B and KL-247H: 2 channels of 16 bits.
#ifndef KL247_ANALOG_OUTPUT_H
#define KL247_ANALOG_OUTPUT_H

#include "drivers/common/analog/card_outputs.h"
#include "drivers/common/analog/pci_outputs.h"

constexpr AoSpec kOutputs = cardOutputs(16, {.first = 0x2EA, .step = 4, .upperHalf = true}, 0x60D8);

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
