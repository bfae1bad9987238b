// Firmware of the NM-527.
#ifndef NM527_FIRMWARE_H
#define NM527_FIRMWARE_H

#include "drivers/common/firmware/fw_module.h"

constexpr FwSpec kFirmware = {
    .models = {{ProductNM527, L"NM-527"}, {ProductNM527L, L"NM-527L"}},
    .englishOnly = true,
    .link = MailboxLinkSpec{.address = 0x400000, .command = MailboxCommand::AddressFirst},
};

#endif
