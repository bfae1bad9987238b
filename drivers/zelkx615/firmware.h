// Firmware of the KX-615.
#ifndef KX615_FIRMWARE_H
#define KX615_FIRMWARE_H

#include "drivers/common/firmware/fw_module.h"

constexpr FwSpec kFirmware = {
    .models = {{ProductKX615, L"KX-615"}},
    .description = kFpgaCodeUnspaced,
    .notice = {L"Do not close the device before the download process is finished. "
               L"Entering system sleep mode during download process could make the firmware abnormal, "
               L"and it's needed to execute the download process again!"},
    .link = MailboxLinkSpec{.address = 0x200000, .largeFromZero = true, .command = MailboxCommand::TwoWrites},
};

#endif
