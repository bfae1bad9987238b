// Firmware of the KL-247.
#ifndef KL247_FIRMWARE_H
#define KL247_FIRMWARE_H

#include "drivers/common/firmware/fw_module.h"

constexpr FwSpec kFirmware = {
    .models =
        {
            {ProductKL247B, L"KL-247B", L"KL-247-BE"},
            {ProductKL247LB, L"KL-247LB", L"KL-247L-BE"},
            {ProductKL247H, L"KL-247H", L"KL-247H-AE"},
        },
    .link = MailboxLinkSpec{},
};

#endif
