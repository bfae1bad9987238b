// Firmware of the KX-634.
#ifndef KX634_FIRMWARE_H
#define KX634_FIRMWARE_H

#include "drivers/common/firmware/fw_module.h"

constexpr FwSpec kFirmware = {
    .models = {{ProductKX634, L"KX-634"}},
    .link = MailboxLinkSpec{.command = MailboxCommand::TwoWrites, .pause = 10},
};

#endif
