// The 24 digital lines of the KX-679 and the QD-679.
#ifndef KX679_DIGITAL_LINES_H
#define KX679_DIGITAL_LINES_H

#include "drivers/common/digital/first_generation_lines.h"

constexpr FirstGenerationSheet kDigitalLines = {
    .settings = 0x270,
    .withFixedPorts = ProductQD679_845,
    .withOpenStates = {ProductKX679, ProductKX679H},
    .openStatesSince = 0xD00,
};

#endif
