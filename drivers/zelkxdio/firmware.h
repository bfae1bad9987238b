// Firmware of the digital I/O cards.
#ifndef KXDIO_FIRMWARE_H
#define KXDIO_FIRMWARE_H

#include "drivers/common/firmware/fw_module.h"

constexpr FwSpec kFirmware = {
    .models =
        {
            {ProductKX446, L"KX-446"},
            {ProductKX463, L"KX-463"},
            {ProductKX492, L"KX-492"},
            {ProductKX438, L"KX-438"},
            {ProductKX459, L"KX-459"},
        },
    .description = kFpgaCodeUnspaced,
    .link = MailboxLinkSpec{.address = 0x200000, .command = MailboxCommand::TwoWrites, .pause = 10},
};

constexpr FwSpec kFirmwareFromZero = {
    .models =
        {
            {ProductKX474, L"KX-474", nullptr, kFirstBoard},
            {ProductKX474, L"KX-474-BE"},
            {ProductKX412, L"KX-412", nullptr, kFirstBoard},
            {ProductKX412, L"KX-412-BE"},
        },
    .description = kFpgaCodeUnspaced,
    .link = MailboxLinkSpec{.command = MailboxCommand::TwoWrites, .pause = 10},
};

constexpr FwSpec kSlowFirmware = {
    .models = {{ProductKX416, L"KX-416"}},
    .description = kFpgaCodeUnspaced,
    .link = MailboxLinkSpec{.command = MailboxCommand::TwoWrites, .slowCopy = true, .pause = 10},
};

#endif
