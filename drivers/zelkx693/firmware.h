// Firmware of the KX-693.
#ifndef KX693_FIRMWARE_H
#define KX693_FIRMWARE_H

#include "drivers/common/firmware/fw_module.h"

constexpr FwSpec kFirmware = {
    .models = {{ProductKX693, L"KX-693"}, {ProductKX693L, L"KX-693L"}},
    .description = kFpgaCodeUnspaced,
    .link = MailboxLinkSpec{.command = MailboxCommand::TwoWrites, .pause = 10},
};

#endif
