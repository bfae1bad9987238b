#include "drivers/common/kern_stub.h"

#include <string.h>

#include "linux/ioctls.h"
#include "user/platform.h"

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

void DaqKernStub::clearFlag(uint32_t offset)
{
    if (writable()) {
        __atomic_exchange_n(reinterpret_cast<uint32_t*>(m_block + offset), 0, __ATOMIC_SEQ_CST);
    }
}

bool DaqKernStub::request(uint32_t number, const void* block) const
{
    return zelPlatform.ioctl(m_descriptor, number, uintptr_t(block)) == 0;
}

bool DaqKernStub::requestValue(uint32_t number, uint32_t value) const
{
    return zelPlatform.ioctl(m_descriptor, number, value) == 0;
}

HANDLE DaqKernStub::eventHandle(EventId id)
{
    const std::lock_guard hold(m_lock);
    HANDLE& handle = m_events[id];
    if (!handle) {
        handle = CreateEvent(nullptr, 0, 0, nullptr);
        bindEvent(id, handle);
    }
    return handle;
}

void DaqKernStub::bindEvent(EventId id, HANDLE handle) const
{
    if (handle) {
        const uint32_t block[] = {uint32_t(id), 0, uint32_t(uintptr_t(handle)), 0};
        request(IOCTL_DEV_REGISTER_EVENT, block);
    }
}

ErrorCode DaqKernStub::triggerEvent(EventId id)
{
    return requestValue(IOCTL_DEV_TRIGGER_EVENT, uint32_t(id)) ? Success : ErrorParamNotSpted;
}
