// Firmware of the RV-339.
#ifndef RV339_FIRMWARE_H
#define RV339_FIRMWARE_H

#include "drivers/common/firmware/fw_module.h"

constexpr FwSpec kFirmware = {
    .models = {{ProductRV339BE, L"RV-339-BE"}, {ProductRV339LBE, L"RV-339L-BE"}},
    .description = {L"RV-339/339L-B FPGA code", kFpgaCode.simplified, kFpgaCode.traditional},
    .foreignFile = kFwMismatch,
    .abortsWhenReady = true,
    .link = kDigitalModuleLink,
};

#endif
