// The 24 digital lines of the KX-655 and the QD-655.
#ifndef KX655_DIGITAL_LINES_H
#define KX655_DIGITAL_LINES_H

#include "drivers/common/digital/first_generation_lines.h"

constexpr FirstGenerationSheet kDigitalLines = {
    .settings = 0x25C,
    .withFixedPorts = ProductQD655B,
    .withOpenStates = {ProductKX655},
    .openStatesSince = 0xA00,
};

#endif
