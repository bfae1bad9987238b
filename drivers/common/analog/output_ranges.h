// Output ranges that several families have in common: range, gain code, limits.
#ifndef OUTPUT_RANGES_H
#define OUTPUT_RANGES_H

#include "user/zelutil.h"

// The ranges of the multifunction cards, where a range is its own gain code.
// clang-format off
constexpr VRG_INFO kCardOutputRanges[] = {
    {V_Neg10To10,           V_Neg10To10,           -10, 10},
    {V_Neg5To5,             V_Neg5To5,              -5,  5},
    {V_0To10,               V_0To10,                 0, 10},
    {V_0To5,                V_0To5,                  0,  5},
    {V_ExternalRefBipolar,  V_ExternalRefBipolar,  -10, 10},
    {V_ExternalRefUnipolar, V_ExternalRefUnipolar,   0, 10},
};
// clang-format on

#endif
