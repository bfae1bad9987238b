#include "drivers/common/device/private_region.h"

#include <string.h>

#include <algorithm>

namespace {

constexpr uint32_t kLargestImage = 256; // signature and data of any card

// The card may still be at the last block of an aborted download. It would take the next command for a part
// of that, and the answer to that for one to the next command.
constexpr Patience kForDownload = {.looks = 1000, .milliseconds = 1};

} // namespace

ErrorCode PrivateRegion::read(uint32_t signature, uint32_t length, uint8_t* data)
{
    if (!m_spec.address || !m_spec.readable) {
        return ErrorFuncNotSpted;
    }
    if (!data) {
        return ErrorBufferIsNull;
    }
    if (!m_kernel.writable()) {
        return ErrorPrivilegeNotHeld; // asking the card takes writes to its mailbox
    }
    length = std::min(length, m_spec.capacity);

    const std::lock_guard hold(m_mailbox);
    if (!isFree(kForDownload)) {
        return ErrorDeviceIoTimeOut;
    }
    m_mailbox.fetch(m_spec.address, uint32_t(sizeof signature) + length);
    if (!isDone()) {
        return ErrorDeviceIoTimeOut;
    }
    uint32_t stored = 0;
    m_mailbox.copy(0, &stored, sizeof stored);
    if (stored != signature) {
        return ErrorSignatureNotMatch;
    }
    m_mailbox.copy(sizeof stored, data, length);
    return Success;
}

ErrorCode PrivateRegion::write(uint32_t signature, uint32_t length, const uint8_t* data)
{
    if (!m_spec.capacity) {
        return ErrorFuncNotSpted;
    }
    if (m_spec.address && !m_kernel.writable()) {
        return ErrorPrivilegeNotHeld;
    }
    if (length > m_spec.capacity) {
        return ErrorDataLenExceedLimit;
    }
    if (!m_spec.address) {
        return ErrorFuncNotSpted;
    }
    if (!data) {
        if (length && m_spec.readable) {
            return ErrorBufferIsNull;
        }
        length = 0; // a region that is only written may hold a signature alone
    }
    uint8_t image[kLargestImage];
    memcpy(image, &signature, sizeof signature);
    std::copy_n(data, length, image + sizeof signature);

    const std::lock_guard hold(m_mailbox);
    if (!isFree(kForDownload)) {
        return ErrorDeviceIoTimeOut;
    }
    m_mailbox.store(m_spec.address, {image, sizeof signature + length}, m_spec.dataAt);
    const bool done = isDone() && (!m_spec.acknowledged || m_mailbox.accepted());
    return done ? Success : ErrorDeviceIoTimeOut;
}

bool PrivateRegion::isFree(Patience patience) const
{
    return waitUntil([this] { return !m_mailbox.busy(); }, patience) == Success;
}

bool PrivateRegion::isDone() const
{
    return rest(m_spec.patience.milliseconds) && isFree(m_spec.patience);
}
