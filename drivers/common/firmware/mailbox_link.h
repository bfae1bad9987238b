// Firmware for a card goes through its mailbox. The card erases by itself and answers each block.
#ifndef MAILBOX_LINK_H
#define MAILBOX_LINK_H

#include "drivers/common/device/mailbox.h"
#include "drivers/common/device/x_thread.h"
#include "drivers/common/firmware/fw_link.h"

enum class MailboxCommand {
    OneWrite,
    TwoWrites,    // the code of the command, then the bit that starts it
    AddressFirst, // a command with the address alone, then one write
};

struct MailboxLinkSpec {
    uint32_t address = 0;       // of the image in the flash
    bool largeFromZero = false; // a file of 2 MiB or more starts at 0 instead
    MailboxCommand command = MailboxCommand::OneWrite;
    bool slowCopy = false;        // the mailbox needs a millisecond for every 256 bytes
    uint32_t pause = 1;           // milliseconds between two looks whether the card is done
    uint32_t timeout = 1'000'000; // milliseconds
    uint32_t retryPause = 20;     // milliseconds
    uint32_t closingSteps = 2;
};

class MailboxLink final : public FwLink {
public:
    MailboxLink(const MailboxLinkSpec& spec, Mailbox& mailbox, const XThread& worker, uint64_t fileSize);

    FwSteps steps() const override;
    bool write(const FwBlock& block) override;

private:
    bool fill(uint32_t address, std::span<const uint8_t> data);
    bool waitForCard() const;

    const MailboxLinkSpec m_spec;
    Mailbox& m_mailbox;
    const XThread& m_worker;
    const uint32_t m_address;
};

#endif
