// Firmware of the KX-679 and QD-679.
#ifndef KX679_FIRMWARE_H
#define KX679_FIRMWARE_H

#include "drivers/common/firmware/fw_module.h"

constexpr std::initializer_list<FwModel> kFirmwareModels = {
    {ProductKX679, L"KX-679"},
    {ProductKX679H, L"KX-679H"},
    {ProductQD679, L"QD-679"},
    {ProductQD679_845, L"QD-679"},
};

constexpr FwSpec kFirmware = firstGenerationFirmware(kFirmwareModels);

#endif
