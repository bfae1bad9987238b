#include "drivers/common/device/kern_stub.h"

#include <fcntl.h>
#include <string.h>
#include <sys/mman.h>

#include <algorithm>
#include <utility>

#include "drivers/common/device/patience.h"
#include "linux/ioctls.h"

namespace {

// Unplugging and plugging in are events of the whole system, found by their name.
bool isNamed(EventId id)
{
    return id == EvtDeviceRemoved || id == EvtDeviceReconnected;
}

} // namespace

DaqKernStub::~DaqKernStub()
{
    for (const auto& [id, handle] : m_events) {
        if (handle) {
            CloseHandle(handle);
        }
    }
    if (m_block) {
        DeviceCloseKernDevice(m_blockSize, m_descriptor, m_block);
    }
}

ErrorCode DaqKernStub::open(int32_t deviceNumber, AccessMode mode, uint32_t blockSize)
{
    m_claim = CalibrationClaim::of(deviceNumber); // takes memory, while there is nothing to give back
    void* block = nullptr;
    if (ErrorCode result =
            DeviceOpenKernDevice(uint32_t(deviceNumber), uint32_t(mode), blockSize, &m_descriptor, &block)) {
        return result;
    }
    m_number = deviceNumber;
    m_mode = mode;
    m_block = static_cast<uint8_t*>(block);
    m_blockSize = blockSize;
    return Success;
}

void DaqKernStub::store(uint32_t offset, const void* data, uint32_t size)
{
    if (writable()) {
        memcpy(m_block + offset, data, size);
    }
}

void DaqKernStub::setWord(uint32_t offset, uint32_t value)
{
    if (writable()) {
        __atomic_exchange_n(reinterpret_cast<uint32_t*>(m_block + offset), value, __ATOMIC_SEQ_CST);
    }
}

void DaqKernStub::lowerCounter(uint32_t offset, uint32_t count)
{
    if (!writable()) {
        return;
    }
    auto* const word = reinterpret_cast<uint32_t*>(m_block + offset);
    uint32_t value = __atomic_load_n(word, __ATOMIC_SEQ_CST);
    while (!__atomic_compare_exchange_n(word, &value, value - std::min(value, count), false, __ATOMIC_SEQ_CST,
                                        __ATOMIC_SEQ_CST)) {
    }
}

bool DaqKernStub::request(uint32_t number, const void* block) const
{
    return m_frozen ? requestSurely(number, block) : requestValue(number, uintptr_t(block));
}

bool DaqKernStub::requestSurely(uint32_t number, const void* block) const
{
    return insist([&] { return requestValue(number, uintptr_t(block)); });
}

bool DaqKernStub::requestValue(uint32_t number, uintptr_t value) const
{
    const bool served = zelPlatform.request(m_descriptor, number, value) == 0;
    if (served) {
        m_patience = m_frozen ? std::max<uint32_t>(m_patience, kRepeats) : kRepeats;
    }
    return served;
}

// One accident costs nothing, and a module that has just come, or come back, may take a moment. One that is
// gone, or refuses something for good, takes no more time until it serves a request.
template <class Attempt>
bool DaqKernStub::insist(const Attempt& attempt) const
{
    while (!attempt()) {
        const uint32_t patience = m_patience;
        if (patience == 0 || isGone()) {
            m_patience = 0;
            return false;
        }
        m_patience = patience - 1;
        rest(patience > kRepeats ? kPause : 0);
    }
    return true;
}

ErrorCode DaqKernStub::eventHandle(EventId id, HANDLE& handle, bool isOffered)
{
    handle = nullptr;
    if (!isOffered) {
        return ErrorEventNotSpted;
    }
    const std::lock_guard hold(m_lock);
    HANDLE& kept = m_events[id];
    if (!kept) {
        kept = isNamed(id) ? DeviceCreatePnpEvent(id, productId(), m_number)
                           : CreateEvent(nullptr, 0, 0, nullptr);
        if (!bindEvent(id, kept) && !m_frozen) { // nobody would ever signal it
            CloseHandle(std::exchange(kept, nullptr));
            return ErrorDeviceIoTimeOut;
        }
    }
    handle = kept;
    return handle ? Success : ErrorMemoryNotEnough;
}

bool DaqKernStub::bindEvent(EventId id, HANDLE handle) const
{
    const uint32_t block[] = {uint32_t(id), 0, uint32_t(uintptr_t(handle)), 0};
    return !handle || isNamed(id) || requestSurely(IOCTL_DEV_REGISTER_EVENT, block);
}

ErrorCode DaqKernStub::triggerEvent(EventId id)
{
    const auto isTriggered = [&] { return requestValue(IOCTL_DEV_TRIGGER_EVENT, uint32_t(id)); };
    return insist(isTriggered) ? Success : ErrorParamNotSpted;
}

// Without the memory or the descriptor that this takes, the old ones stay: they serve as well, but keep
// the device node busy.
void DaqKernStub::freeze()
{
    if (m_frozen) {
        return;
    }
    m_frozen = true;
    void* const copy =
        zelPlatform.mmap(nullptr, m_blockSize, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (copy != MAP_FAILED) {
        memcpy(copy, m_block, m_blockSize);
        replaceBlock(copy);
    }
    disconnect();
}

// Requests fail from now on.
void DaqKernStub::disconnect()
{
    const int nowhere = zelPlatform.open("/dev/null", O_RDWR);
    if (nowhere != -1) {
        zelPlatform.copyDescriptor(nowhere, m_descriptor);
        zelPlatform.close(nowhere);
    }
}

ErrorCode DaqKernStub::thaw(const std::function<ErrorCode()>& comeBack)
{
    ErrorCode result = Success;
    m_patience = kReturnRepeats;
    m_frozen = !insist([&] { return (result = comeBack()) == Success; });
    m_patience = std::min<uint32_t>(m_patience, kRepeats);
    return result;
}

ErrorCode DaqKernStub::reconnect(uint8_t*& newBlock)
{
    DEVFD descriptor = -1;
    void* block = nullptr;
    if (ErrorCode result =
            DeviceOpenKernDevice(uint32_t(m_number), uint32_t(m_mode), m_blockSize, &descriptor, &block)) {
        return result;
    }
    if (zelPlatform.copyDescriptor(descriptor, m_descriptor) == -1) {
        DeviceCloseKernDevice(m_blockSize, descriptor, block);
        return ErrorPrivilegeNotAvailable; // as for a node that cannot be opened
    }
    zelPlatform.close(descriptor); // the device stays open under the old number
    newBlock = static_cast<uint8_t*>(block);
    return Success;
}

// Whoever may open it or not.
bool DaqKernStub::isGone() const
{
    DEVFD descriptor = -1;
    void* block = nullptr;
    const ErrorCode result =
        DeviceOpenKernDevice(uint32_t(m_number), ModeRead, m_blockSize, &descriptor, &block);
    DeviceCloseKernDevice(m_blockSize, descriptor, block);
    return result == ErrorDeviceNotExist;
}

ErrorCode DaqKernStub::takeBlock(uint8_t* newBlock)
{
    // Gone again, and perhaps without its settings: the old block keeps them for the next return.
    if (isGone()) {
        zelPlatform.munmap(newBlock, m_blockSize);
        disconnect();
        return ErrorDeviceNotExist;
    }
    if (!replaceBlock(newBlock)) {
        disconnect();
        return ErrorMemoryNotEnough;
    }
    for (const auto& [id, handle] : m_events) {
        bindEvent(id, handle);
    }
    return Success;
}

// Moves a mapping as large as the block to the block's address. Those who read the block meanwhile find the
// old one or the new one, but never none.
bool DaqKernStub::replaceBlock(void* memory)
{
    if (zelPlatform.moveMapping(memory, m_blockSize, m_block) == MAP_FAILED) {
        zelPlatform.munmap(memory, m_blockSize);
        return false;
    }
    return true;
}
