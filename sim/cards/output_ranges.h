// Output ranges that several families have in common.
#ifndef ZELK_SIM_OUTPUT_RANGES_H
#define ZELK_SIM_OUTPUT_RANGES_H

#include "sim/modules/analog_output_model.h"

namespace sim {

// The ranges of the multifunction cards
constexpr Range kCardOutputRanges[] = {
    {1, -10, 10},
    {2, -5, 5},
    {7, 0, 10},
    {8, 0, 5},
    {kBipolarReferenceGain, -1, 1},
    {kUnipolarReferenceGain, 0, 1},
};

} // namespace sim

#endif
