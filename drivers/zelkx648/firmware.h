// Firmware of the KX-648.
#ifndef KX648_FIRMWARE_H
#define KX648_FIRMWARE_H

#include "drivers/common/firmware/fw_module.h"

constexpr FwSpec kFirmware = {
    .models = {{ProductKX648, L"KX-648"}},
    .description = kFpgaCodeUnspaced,
    .link = MailboxLinkSpec{.command = MailboxCommand::TwoWrites, .pause = 10},
};

#endif
