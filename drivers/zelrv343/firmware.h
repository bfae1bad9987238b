// Firmware of the RV-343.
#ifndef RV343_FIRMWARE_H
#define RV343_FIRMWARE_H

#include "drivers/common/firmware/fw_module.h"

constexpr FwSpec kFirmware = {
    .models = {{ProductRV343, L"RV-343-CE"}},
    .foreignFile = kFwMismatch,
    .link = kDigitalModuleLink,
};

#endif
