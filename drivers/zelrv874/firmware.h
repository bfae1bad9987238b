// Firmware of the RV-874.
#ifndef RV874_FIRMWARE_H
#define RV874_FIRMWARE_H

#include "drivers/common/firmware/fw_module.h"

constexpr FwSpec kFirmware = {
    .models = {{ProductRV874, L"RV-874"}},
    .foreignFile = kFwMismatch,
    .link = PacedLinkSpec{.address = 0x10000, .sectors = 9, .closingSteps = 1},
};

#endif
