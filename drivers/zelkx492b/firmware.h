// Firmware of the digital I/O cards of revision B.
#ifndef KX492B_FIRMWARE_H
#define KX492B_FIRMWARE_H

#include "drivers/common/firmware/fw_module.h"

constexpr FwSpec kFirmware = {
    .models =
        {
            {ProductKX492BE, L"KX-492-BE"},
            {ProductKX459B, L"KX-459-B"},
            {ProductKX438B, L"KX-438-B"},
        },
    .description = kFpgaCodeUnspaced,
    .link = MailboxLinkSpec{},
};

#endif
