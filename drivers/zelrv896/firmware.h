// Firmware of the RV-896.
#ifndef RV896_FIRMWARE_H
#define RV896_FIRMWARE_H

#include "drivers/common/firmware/fw_module.h"

constexpr FwSpec kFirmware = {
    .models = {{ProductRV896, L"RV-896"}},
    .foreignFile = kFwMismatch,
    .abortsWhenReady = true,
    .link = PacedLinkSpec{.address = 0x10000, .sectors = 9, .erasesShown = true, .closingSteps = 1},
};

#endif
