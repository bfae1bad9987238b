// Firmware of the digital I/O cards with an interrupt for each channel.
#ifndef KXDIOH_FIRMWARE_H
#define KXDIOH_FIRMWARE_H

#include "drivers/common/firmware/fw_module.h"

constexpr FwSpec kFirmware = {
    .models =
        {
            {ProductKX412H, L"KX-412H", nullptr, kFirstBoard},
            {ProductKX412H, L"KX-412H-BE"},
            {ProductKX474H, L"KX-474H", nullptr, kFirstBoard},
            {ProductKX474H, L"KX-474H-BE"},
        },
    .description = kFpgaCodeUnspaced,
    .link = MailboxLinkSpec{.command = MailboxCommand::TwoWrites, .pause = 10},
};

constexpr FwSpec kSlowFirmware = {
    .models =
        {
            {ProductKX403H, L"KX-403H"},
            {ProductKX405H, L"KX-405H"},
            {ProductKX487DIO, L"KX-487DIO"},
            {ProductKX487DI, L"KX-487DI"},
            {ProductKX487DO, L"KX-487DO"},
            {ProductKX425UH, L"KX-425UH"},
            {ProductKX425U, L"KX-425U"},
            {ProductKX409AH, L"KX-409AH"},
            {ProductKX409DH, L"KX-409DH"},
        },
    .description = kFpgaCodeUnspaced,
    .link = MailboxLinkSpec{.command = MailboxCommand::TwoWrites, .slowCopy = true, .pause = 10},
};

#endif
