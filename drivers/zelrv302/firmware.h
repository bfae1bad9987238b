// Firmware of the RV-302 and RV-318.
#ifndef RV302_FIRMWARE_H
#define RV302_FIRMWARE_H

#include "drivers/common/firmware/fw_module.h"

constexpr FwSpec kFirmware = {
    .models = {{ProductRV302, L"RV-302", L"RV-302A"}, {ProductRV318, L"RV-318", L"RV-318B"}},
    .englishOnly = true,
    .link =
        PolledLinkSpec{
            .eraseCommand = 0x44,
            .writeCommand = 0x44,
            .statusCommand = 1,
            .target = 0xF1,
            .sectors = 11,
            .blockSize = 256,
            .lastPacket = LastPacket::Everything,
            .closingSteps = 1,
        },
};

#endif
