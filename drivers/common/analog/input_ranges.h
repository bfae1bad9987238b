// Value ranges that several kinds of cards and modules have in common, with the gain codes that select them.
#ifndef INPUT_RANGES_H
#define INPUT_RANGES_H

#include "user/zelutil.h"

// The PCI cards and the USB modules made after them. The bipolar ranges come first.
constexpr VRG_INFO kPciInputRanges[] = {
    {V_Neg5To5, 0, -5, 5},
    {V_Neg2pt5To2pt5, 1, -2.5, 2.5},
    {V_Neg1pt25To1pt25, 2, -1.25, 1.25},
    {mV_Neg625To625, 3, -0.625, 0.625},
    {V_Neg10To10, 4, -10, 10},
    {V_0To10, 8, 0, 10},
    {V_0To5, 9, 0, 5},
    {V_0To2pt5, 10, 0, 2.5},
    {V_0To1pt25, 11, 0, 1.25},
};

// Cards and modules for sound and vibration.
constexpr VRG_INFO kVibrationRanges[] = {
    {V_Neg10To10, 0, -10, 10},
    {V_Neg5To5, 1, -5, 5},
    {V_Neg2To2, 2, -2, 2},
    {V_Neg1To1, 3, -1, 1},
};

#endif
