// The 24 digital lines of the KX-679 and the QD-679.
#ifndef KX679_DIGITAL_LINES_H
#define KX679_DIGITAL_LINES_H

#include "drivers/common/digital/first_generation_lines.h"

constexpr FirstGenerationSheet kDigitalLines = {
    .openStates = 0x270,
    .directions = 0x273,
    .inversion = 0x276,
    .outputCopy = 0x279,
    .edges = 0x27F,
    .filterMasks = 0x282,
    .blockTime = 0x288,
    .snapshots = 0x28E,
    .changeMasks = 0x2B9,
    .patternMasks = 0x2BC,
    .patternValues = 0x2BF,
    .eventWords = 0x3D8,
    .withFixedPorts = ProductQD679_845,
    .withOpenStates = {ProductKX679, ProductKX679H},
    .openStatesSince = 0xD00,
};

#endif
