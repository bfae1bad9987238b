// Value ranges that several families have in common.
#ifndef ZELK_SIM_RANGES_H
#define ZELK_SIM_RANGES_H

#include "sim/modules/analog_input_model.h"

namespace sim {

constexpr Range kPciExpressRanges[] = {
    {0x00, -5, 5},   {0x01, -2.5, 2.5}, {0x02, -1.25, 1.25}, {0x03, -0.625, 0.625},
    {0x04, -10, 10}, {0x10, 0, 10},     {0x11, 0, 5},        {0x12, 0, 2.5},
    {0x13, 0, 1.25}, {0x80, -20, 20}, // 0 to 20 mA and 4 to 20 mA: 2 mA for each volt of the widest range
    {0x81, -20, 20},
};

// Of the PCI cards and the USB modules made after them.
constexpr Range kPciRanges[] = {
    {0, -5, 5}, {1, -2.5, 2.5}, {2, -1.25, 1.25}, {3, -0.625, 0.625}, {4, -10, 10},
    {8, 0, 10}, {9, 0, 5},      {10, 0, 2.5},     {11, 0, 1.25},
};

// Of cards and modules for sound and vibration.
constexpr Range kBipolarRanges[] = {{0, -10, 10}, {1, -5, 5}, {2, -2, 2}, {3, -1, 1}};

} // namespace sim

#endif
