#include "drivers/common/device_module.h"

#include <algorithm>
#include <new>

ErrorCode DeviceModule::create(std::span<const DeviceSpec> devices, int32_t deviceNumber, AccessMode mode,
                               DaqDevModule** device)
{
    if (!device) {
        return ErrorBufferIsNull;
    }
    *device = nullptr;
    try {
        auto made = std::make_unique<DeviceModule>(devices.front());
        const ErrorCode result = made->open(deviceNumber, mode);
        if (result == Success) {
            *device = made.release();
        }
        return result;
    } catch (const std::bad_alloc&) {
        return ErrorMemoryNotEnough;
    }
}

ErrorCode DeviceModule::open(int32_t deviceNumber, AccessMode mode)
{
    if (ErrorCode result = m_kernel.open(deviceNumber, mode, m_spec.block.size)) {
        return result;
    }
    if (std::ranges::find(m_spec.products, m_kernel.productId()) == m_spec.products.end()) {
        return ErrorDeviceUnrecognized;
    }
    if (m_spec.registerPages) {
        if (ErrorCode result = m_registers.map(m_kernel, m_spec.registerPages)) {
            return result;
        }
    }
    for (const PartSpec& part : m_spec.modules) {
        if (!part.present || part.present(m_kernel)) {
            m_parts.push_back(part.make(*this));
        }
    }
    for (const PartSpec::Made& made : m_parts) {
        if (ErrorCode result = made.part->reload()) {
            return result;
        }
    }
    return Success;
}

DeviceModule::~DeviceModule()
{
    while (!m_parts.empty()) {
        m_parts.pop_back();
    }
}

void DeviceModule::Close()
{
    delete this;
}

ErrorCode DeviceModule::Refresh()
{
    const std::lock_guard hold(m_kernel);
    if (!m_kernel.writable()) {
        for (const PartSpec::Made& made : m_parts) {
            made.part->reload();
        }
    }
    return Success;
}

ErrorCode DeviceModule::Reset(uint32_t)
{
    const std::lock_guard hold(m_kernel);
    ErrorCode first = Success;
    for (const PartSpec::Made& made : m_parts) {
        const ErrorCode result = made.part->reset();
        first = first ? first : result;
    }
    return first;
}

ErrorCode DeviceModule::GetModule(ModuleType type, uint32_t index, DaqModule*& module)
{
    if (index != 0) {
        return ErrorFuncNotSpted;
    }
    module = nullptr;
    for (const PartSpec::Made& made : m_parts) {
        if (made.module && made.module->getType() == type) {
            module = made.module;
            return Success;
        }
    }
    return ErrorFuncNotSpted;
}

ErrorCode DeviceModule::EventGetHandle(EventId id, HANDLE& handle)
{
    handle = id == EvtPropertyChanged ? m_kernel.eventHandle(id) : nullptr;
    if (id != EvtPropertyChanged) {
        return ErrorEventNotSpted;
    }
    return handle ? Success : ErrorMemoryNotEnough;
}

ErrorCode DeviceModule::EventGetStatus(EventId id, EventStatus&)
{
    return id == EvtPropertyChanged ? Success : ErrorEventNotSpted;
}

ErrorCode DeviceModule::EventClearFlag(EventId id, EventStatus&)
{
    return id == EvtPropertyChanged ? Success : ErrorEventNotSpted;
}
