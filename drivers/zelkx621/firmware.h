// Firmware of the KX-621.
#ifndef KX621_FIRMWARE_H
#define KX621_FIRMWARE_H

#include "drivers/common/firmware/fw_module.h"

constexpr FwSpec kFirmware = {
    .models = {{ProductKX621, L"KX-621"}, {ProductKX621L, L"KX-621L"}},
    .foreignFile = kFwMismatch,
    .interchangeable = true,
    .link = MailboxLinkSpec{.address = 0x200000, .command = MailboxCommand::TwoWrites, .pause = 10},
};

#endif
