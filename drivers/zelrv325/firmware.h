// Firmware of the RV-325.
#ifndef RV325_FIRMWARE_H
#define RV325_FIRMWARE_H

#include "drivers/common/firmware/fw_module.h"

constexpr FwSpec kFirmware = {
    .models = {{ProductRV325, L"RV-325-CE"}},
    .link = kDigitalModuleLink,
};

#endif
