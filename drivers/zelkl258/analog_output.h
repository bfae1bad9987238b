// The analog outputs of the KL-258-BE: 4 channels of 12 bits, for voltages or currents.
#ifndef KL258_ANALOG_OUTPUT_H
#define KL258_ANALOG_OUTPUT_H

#include "drivers/common/analog/card_outputs.h"
#include "drivers/common/analog/pci_outputs.h"

// clang-format off
constexpr VRG_INFO kOutputRanges[] = {
    {V_Neg10To10,           V_Neg10To10,           -10, 10},
    {V_Neg5To5,             V_Neg5To5,              -5,  5},
    {V_0To10,               V_0To10,                 0, 10},
    {V_0To5,                V_0To5,                  0,  5},
    {mA_0To20,              mA_0To20,                0, 20},
    {mA_4To20,              mA_4To20,                4, 20},
    {V_ExternalRefBipolar,  V_ExternalRefBipolar,  -10, 10},
    {V_ExternalRefUnipolar, V_ExternalRefUnipolar,   0, 10},
};
// clang-format on

constexpr AoSpec kOutputs =
    cardOutputs(12, {.first = 0x154, .step = 4, .unusedBits = 0xFFFFF}, 0x50, 4, kOutputRanges);

constexpr BufferedOutputSpec kClockedOutputs = {
    .settings = kLongPciOutputSettings,
    .state = cardOutputState(0x90, 0xEC, 0x63B0),
    .clock = pciOutputClock(10e6),
};

#endif
