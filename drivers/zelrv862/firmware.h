// Firmware of the RV-862.
#ifndef RV862_FIRMWARE_H
#define RV862_FIRMWARE_H

#include "drivers/common/firmware/fw_module.h"

constexpr FwSpec kFirmware = {
    .models = {{ProductRV862, L"RV-862"}},
    .link = PacedLinkSpec{.sectors = 11},
};

#endif
