// The 24 digital lines of the KX-655 and the QD-655.
#ifndef KX655_DIGITAL_LINES_H
#define KX655_DIGITAL_LINES_H

#include "drivers/common/digital/first_generation_lines.h"

constexpr FirstGenerationSheet kDigitalLines = {
    .openStates = 0x25C,
    .directions = 0x25F,
    .inversion = 0x262,
    .outputCopy = 0x265,
    .edges = 0x26B,
    .filterMasks = 0x26E,
    .blockTime = 0x274,
    .snapshots = 0x27A,
    .changeMasks = 0x2A5,
    .patternMasks = 0x2A8,
    .patternValues = 0x2AB,
    .eventWords = 0x3C4,
    .withFixedPorts = ProductQD655B,
    .withOpenStates = {ProductKX655},
    .openStatesSince = 0xA00,
};

#endif
