#include "drivers/common/device/device_module.h"

#include <algorithm>
#include <new>

#include "drivers/common/device/first_failure.h"
#include "user/guarded.h"

namespace {

// The only device of a plug-in, or the one that the configuration database names.
ErrorCode findDevice(std::initializer_list<DeviceSpec> devices, int32_t deviceNumber,
                     const DeviceSpec*& found)
{
    found = devices.begin();
    if (devices.size() == 1) {
        return Success;
    }
    int32_t productId = 0;
    if (ErrorCode result = QueryDeviceFieldI32DB(deviceNumber, DFN_PRODID, &productId)) {
        return result;
    }
    const auto serves = [=](const DeviceSpec& device) { return device.serves(uint32_t(productId)); };
    found = std::ranges::find_if(devices, serves);
    return found != devices.end() ? Success : ErrorDeviceUnrecognized;
}

} // namespace

ErrorCode DeviceModule::create(std::initializer_list<DeviceSpec> devices, int32_t deviceNumber,
                               AccessMode mode, DaqDevModule** device)
{
    if (!device) {
        return ErrorBufferIsNull;
    }
    *device = nullptr;
    const DeviceSpec* spec = nullptr;
    if (ErrorCode result = findDevice(devices, deviceNumber, spec)) {
        return result;
    }
    try {
        auto made = std::make_unique<DeviceModule>(*spec);
        if (ErrorCode result = made->open(deviceNumber, mode)) {
            return result;
        }
        *device = made.release();
        return Success;
    } catch (const std::bad_alloc&) {
        return ErrorMemoryNotEnough;
    }
}

DeviceModule::DeviceModule(const DeviceSpec& spec)
    : m_spec(spec)
    , m_mailbox(m_registers)
    , m_privateRegion(spec.privateRegion, m_kernel, m_mailbox)
    , m_timeBase(spec.timeBase, m_kernel, m_registers)
{
}

DeviceModule::~DeviceModule()
{
    while (!m_parts.empty()) {
        guarded([this] { m_parts.back()->stopWork(); });
        m_parts.pop_back();
    }
}

ErrorCode DeviceModule::open(int32_t deviceNumber, AccessMode mode)
{
    if (ErrorCode result = m_kernel.open(deviceNumber, mode, m_spec.blockSize)) {
        return result;
    }
    if (!m_spec.serves(m_kernel.productId())) {
        return ErrorDeviceUnrecognized;
    }
    if (isCard()) {
        const uint32_t base = m_spec.registerBaseAt ? m_kernel.read<uint32_t>(m_spec.registerBaseAt) : 0;
        const uint32_t inPage = base % RegWindow::page(1);
        if (ErrorCode result = m_registers.map(m_kernel, m_spec.registerPages, inPage)) {
            return result;
        }
    } else {
        for (const EventId id : {EvtDeviceRemoved, EvtDeviceReconnected}) {
            HANDLE event = nullptr;
            m_kernel.eventHandle(id, event); // keeps what happens before anybody waits for it
        }
    }
    for (const PartSpec& part : m_spec.modules) {
        if (!part.present || part.present(m_kernel)) {
            m_parts.push_back(part.make(*this));
        }
    }
    std::ranges::for_each(m_parts, &ModulePart::reload);
    return Success;
}

void DeviceModule::Close()
{
    delete this;
}

ErrorCode DeviceModule::GetModule(ModuleType type, uint32_t index, DaqModule*& module)
{
    if (index != 0) {
        return ErrorFuncNotSpted;
    }
    module = nullptr;
    for (const auto& part : m_parts) { // some serve the device object alone
        auto* const found = dynamic_cast<DaqModule*>(part.get());
        if (found && found->getType() == type) {
            module = found;
            return Success;
        }
    }
    return ErrorFuncNotSpted;
}

ErrorCode DeviceModule::Refresh()
{
    const std::lock_guard hold(m_kernel);
    if (!m_kernel.writable()) {
        std::ranges::for_each(m_parts, &ModulePart::reload);
    }
    return Success;
}

ErrorCode DeviceModule::Reset(uint32_t)
{
    const std::lock_guard hold(m_kernel);
    ErrorCode first = Success;
    for (const auto& part : m_parts) {
        keepFirst(first, part->reset());
    }
    return first;
}

ErrorCode DeviceModule::EventGetHandle(EventId id, HANDLE& handle)
{
    const bool isOfPlugging = id == EvtDeviceRemoved || id == EvtDeviceReconnected;
    return m_kernel.eventHandle(id, handle, id == EvtPropertyChanged || (isOfPlugging && !isCard()));
}

ErrorCode DeviceModule::EventGetStatus(EventId id, EventStatus&)
{
    return id == EvtPropertyChanged ? Success : ErrorEventNotSpted;
}

ErrorCode DeviceModule::EventClearFlag(EventId id, EventStatus&)
{
    return id == EvtPropertyChanged ? Success : ErrorEventNotSpted;
}

ErrorCode DeviceModule::ReadRegister(uint64_t address, uint32_t length, void* data)
{
    return isCard()
               ? DeviceDbgReadRegisters(m_kernel.descriptor(), address, length, static_cast<uint8_t*>(data))
               : ErrorFuncNotSpted;
}

ErrorCode DeviceModule::WriteRegister(uint64_t address, uint32_t length, void* data)
{
    return isCard()
               ? DeviceDbgWriteRegisters(m_kernel.descriptor(), address, length, static_cast<uint8_t*>(data))
               : ErrorFuncNotSpted;
}

ErrorCode DeviceModule::ReadPrivRgn(uint32_t signature, uint32_t length, uint8_t* data)
{
    return m_privateRegion.read(signature, length, data);
}

ErrorCode DeviceModule::WritePrivRgn(uint32_t signature, uint32_t length, uint8_t* data)
{
    return m_privateRegion.write(signature, length, data);
}

ErrorCode DeviceModule::SynchronizeTimebase()
{
    const std::lock_guard hold(m_kernel);
    return m_timeBase.synchronize();
}

double DeviceModule::CalculateAbsoluteTime(const double& relativeTime)
{
    const std::lock_guard hold(m_kernel);
    return m_timeBase.hostTime(relativeTime);
}

ErrorCode DeviceModule::OnDeviceStateChanged(int32_t state)
{
    if (isCard()) {
        return ErrorFuncNotSpted;
    }
    const std::lock_guard hold(m_kernel);
    if (state == m_state) {
        return Success;
    }
    if (state == kDevicePresent && m_kernel.frozen()) {
        if (ErrorCode result = m_kernel.thaw([this] { return comeBack(); })) {
            return result;
        }
    }
    m_state = state;
    if (state == kDeviceRemoved) {
        m_kernel.freeze();
        std::ranges::for_each(m_parts, &ModulePart::unplugged);
    }
    return state == kDevicePresent || state == kDeviceRemoved ? Success : ErrorFuncNotSpted;
}

// The steps that `ModulePart` counts.
ErrorCode DeviceModule::comeBack()
{
    uint8_t* newBlock = nullptr;
    if (ErrorCode result = m_kernel.reconnect(newBlock)) {
        return result;
    }
    std::ranges::for_each(m_parts, &ModulePart::restoreProtection);
    if (m_kernel.writable()) {
        std::ranges::for_each(m_parts, &ModulePart::restore);
        for (const BlockRange& range : m_spec.ownSettings) {
            std::copy_n(m_kernel.block() + range.offset, range.size, newBlock + range.offset);
        }
    }
    std::ranges::for_each(m_parts, &ModulePart::rearm);
    if (ErrorCode result = m_kernel.takeBlock(newBlock)) {
        return result;
    }
    if (m_kernel.writable()) {
        std::ranges::for_each(m_parts, &ModulePart::restored);
    }
    return Success;
}
