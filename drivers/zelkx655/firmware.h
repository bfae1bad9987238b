// Firmware of the KX-655 and QD-655.
#ifndef KX655_FIRMWARE_H
#define KX655_FIRMWARE_H

#include "drivers/common/firmware/fw_module.h"

constexpr std::initializer_list<FwModel> kFirmwareModels = {
    {ProductKX655, L"KX-655"},
    {ProductQD655, L"QD-655"},
    {ProductQD655B, L"QD-655", L"QD-655B"},
};

constexpr FwSpec kFirmware = firstGenerationFirmware(kFirmwareModels);

#endif
