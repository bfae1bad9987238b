// Firmware of the KL-980U-BE.
#ifndef KL980_FIRMWARE_H
#define KL980_FIRMWARE_H

#include "drivers/common/firmware/fw_module.h"

constexpr FwSpec kFirmware = {
    .models = {{ProductKL980UBE, L"KL-980U-BE"}},
    .description = {kFpgaCode.english},
    .readVersion = readVersionVerbatim,
    .link = MailboxLinkSpec{},
};

#endif
