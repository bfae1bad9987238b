// The analog outputs of the RV-302 and RV-318: 2 channels of 12 or 16 bits, without a clock.
#ifndef RV302_ANALOG_OUTPUT_H
#define RV302_ANALOG_OUTPUT_H

#include "drivers/common/analog/ao_module.h"

constexpr VRG_INFO kOutputRanges[] = {
    {V_0To5, 0, 0, 5},
    {V_0To10, 1, 0, 10},
    {V_Neg5To5, 2, -5, 5},
    {V_Neg10To10, 3, -10, 10},
};

constexpr AoSpec outputs(uint32_t highestCode)
{
    return {
        .channels = 2,
        .highestCode = highestCode,
        .sampleSize = 2,
        .ranges = kOutputRanges,
        .gains = 0x60A4,
        .gainSize = 1,
        .getMap = WrongChannel::WrapsAround,
    };
}
constexpr AoSpec kOutputs302 = outputs(0xFFF);
constexpr AoSpec kOutputs318 = outputs(0xFFFF);

#endif
