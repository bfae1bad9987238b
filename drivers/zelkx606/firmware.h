// Firmware of the KX-606-A.
#ifndef KX606_FIRMWARE_H
#define KX606_FIRMWARE_H

#include "drivers/common/firmware/fw_module.h"

constexpr FwSpec kFirmware = {
    .models = {{ProductKX606A, L"KX-606-A"}, {ProductKX606LA, L"KX-606L-A"}},
    .foreignFile = kFwMismatch,
    .link = MailboxLinkSpec{.timeout = 5000},
};

#endif
