// Value ranges that several families have in common.
#ifndef ZELK_SIM_RANGES_H
#define ZELK_SIM_RANGES_H

#include "sim/modules/analog_input_model.h"

namespace sim {

// The ranges of the PCI cards and the USB modules made after them.
constexpr Range kPciRanges[] = {
    {0, -5, 5}, {1, -2.5, 2.5}, {2, -1.25, 1.25}, {3, -0.625, 0.625}, {4, -10, 10},
    {8, 0, 10}, {9, 0, 5},      {10, 0, 2.5},     {11, 0, 1.25},
};

// The ranges of cards and modules for sound and vibration.
constexpr Range kBipolarRanges[] = {{0, -10, 10}, {1, -5, 5}, {2, -2, 2}, {3, -1, 1}};

} // namespace sim

#endif
