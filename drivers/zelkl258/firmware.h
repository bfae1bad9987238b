// Firmware of the KL-258-BE.
#ifndef KL258_FIRMWARE_H
#define KL258_FIRMWARE_H

#include "drivers/common/firmware/fw_module.h"

constexpr FwSpec kFirmware = {
    .models = {{ProductKL258BE, L"KL-258-BE"}},
    .link = MailboxLinkSpec{},
};

#endif
