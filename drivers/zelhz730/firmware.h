// Firmware of the HZ-730.
#ifndef HZ730_FIRMWARE_H
#define HZ730_FIRMWARE_H

#include "drivers/common/firmware/fw_module.h"

constexpr FwSpec kFirmware = {
    .models = {{ProductHZ730, L"HZ-730"}},
    .description = kFpgaCodeUnspaced,
    .readVersion = readVersionVerbatim,
    .link = MailboxLinkSpec{.command = MailboxCommand::AddressFirst},
};

#endif
