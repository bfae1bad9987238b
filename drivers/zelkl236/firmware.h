// Firmware of the KL-236.
#ifndef KL236_FIRMWARE_H
#define KL236_FIRMWARE_H

#include "drivers/common/firmware/fw_module.h"

constexpr FwSpec kFirmware = {
    .models = {{ProductKL236, L"KL-236-BE"}},
    .link = MailboxLinkSpec{},
};

#endif
