#include "drivers/common/firmware/mailbox_link.h"

#include <algorithm>

#include "drivers/common/device/patience.h"

namespace {

constexpr uint32_t kBlockSize = 4096;
constexpr uint32_t kSlowGroup = 256; // bytes
constexpr uint64_t kLargeFile = 0x200000;

} // namespace

MailboxLink::MailboxLink(const MailboxLinkSpec& spec, Mailbox& mailbox, const XThread& worker,
                         uint64_t fileSize)
    : m_spec(spec)
    , m_mailbox(mailbox)
    , m_worker(worker)
    , m_address(spec.largeFromZero && fileSize >= kLargeFile ? 0 : spec.address)
{
}

FwSteps MailboxLink::steps() const
{
    return {.blockSize = kBlockSize, .closing = m_spec.closingSteps, .retryPause = m_spec.retryPause};
}

bool MailboxLink::write(const FwBlock& block)
{
    std::unique_lock hold(m_mailbox, std::defer_lock);
    while (!hold.try_lock()) {
        if (!m_worker.pause(1)) {
            return false;
        }
    }
    // The card may still be at the last block of an aborted download, and its answer is not for this one.
    if (m_mailbox.busy() && !waitForCard()) {
        return false;
    }

    const uint32_t address = m_address + block.offset;
    if (m_spec.command == MailboxCommand::AddressFirst) {
        m_mailbox.announce(address);
        if (!waitForCard()) {
            return false;
        }
    }
    if (!fill(address, block.data)) {
        return false;
    }
    if (m_spec.command == MailboxCommand::TwoWrites) {
        m_mailbox.startStoreInTwoWrites();
    } else {
        m_mailbox.startStore();
    }
    return waitForCard() && m_mailbox.accepted();
}

bool MailboxLink::fill(uint32_t address, std::span<const uint8_t> data)
{
    m_mailbox.describe(address, data);
    for (uint32_t position = 0; position < data.size(); position += kSlowGroup) {
        const size_t length = std::min<size_t>(kSlowGroup, data.size() - position);
        m_mailbox.put(Mailbox::kDataAt + position, data.subspan(position, length));
        if (!m_worker.pause(m_spec.slowCopy ? 1 : 0)) {
            return false;
        }
    }
    return true;
}

bool MailboxLink::waitForCard() const
{
    const auto isDone = [this] { return !m_mailbox.busy(); };
    const auto pause = [this](uint32_t wait) { return m_worker.pause(wait); };
    const Patience patience = {m_spec.timeout / m_spec.pause, m_spec.pause};
    return pause(m_spec.pause) && waitUntil(isDone, patience, pause) == Success;
}
