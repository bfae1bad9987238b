// What the analog outputs of the multifunction cards have in common.
#ifndef CARD_OUTPUTS_H
#define CARD_OUTPUTS_H

#include "drivers/common/analog/ao_spec.h"

// A range is its own gain code.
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

// A code stands at the left of its sample, and the reference voltages behind the gain codes in the block.
constexpr AoSpec cardOutputs(uint32_t bits, const OutputRegisters& registers, uint32_t gains,
                             uint32_t channels = 2, std::span<const VRG_INFO> ranges = kCardOutputRanges)
{
    return {
        .channels = channels,
        .highestCode = (1u << bits) - 1,
        .codeShift = 32 - bits,
        .registers = registers,
        .ranges = ranges,
        .gains = gains,
        .gainSize = 4,
        .references = gains + 4 * channels,
        .getMap = WrongChannel::MeansLast,
        .setMap = WrongChannel::MeansLast,
    };
}

#endif
