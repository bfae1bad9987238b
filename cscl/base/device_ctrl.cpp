#include "cscl/base/device_ctrl.h"

#include <algorithm>

#include "cscl/base/control_kinds.h"
#include "cscl/base/daq_ctrl_base.h"
#include "cscl/base/dummy_modules.h"
#include "cscl/base/event_monitor.h"
#include "cscl/base/property.h"
#include "user/guarded.h"
#include "xdev/base_addresses.h"
#include "xdev/xdev_manager.h"

namespace {

constexpr wchar_t kNoDevice[] = L"No Device";

constexpr struct {
    const wchar_t* name;
    PropertyId id;
} kHardwareSettings[] = {
    {L"HwSpec.Wdt.DoEnabled", CFG_DeviceWdtDoEnabled},
    {L"HwSpec.Wdt.DoPattern", CFG_DeviceWdtDoPattern},
    {L"HwSpec.Wdt.Time", CFG_DeviceWdtTime},
    {L"HwSpec.Wdt.Flag", CFG_DeviceWdtFlag},
};

PropertyId findHardwareSetting(const wchar_t* name)
{
    for (const auto& setting : kHardwareSettings) {
        if (name && wcscmp(name, setting.name) == 0) {
            return setting.id;
        }
    }
    throw RefusedArgument{ErrorPropNotSpted};
}

// Of characters or of 32-bit numbers.
uint32_t byteSize(int64_t count)
{
    return uint32_t(std::clamp<int64_t>(count * int64_t(sizeof(int32_t)), 0, INT32_MAX));
}

} // namespace

DeviceCtrlImpl* DeviceCtrlImpl::Create(int32_t deviceNumber, const wchar_t* description, AccessMode mode)
{
    auto device = std::make_unique<DeviceCtrlImpl>();
    if (device->Initialize(deviceNumber, description, mode) != Success) {
        return nullptr;
    }
    device->startListening();
    return device.release();
}

void DeviceCtrlImpl::Dispose()
{
    if (m_owner) {
        return;
    }
    UserEventManager::RemoveAll(this);
    if (m_events.close()) {
        Deinitialize();
    }
    m_events.whenQuiet([this] { delete this; });
}

DeviceCtrlImpl::DeviceCtrlImpl(DaqCtrlBaseImpl* owner)
    : m_owner(owner)
    , m_deviceObject(&dummyDevice())
{
}

DeviceCtrlImpl::~DeviceCtrlImpl()
{
    Deinitialize();
    UserEventManager::RemoveAll(this);
}

ErrorCode DeviceCtrlImpl::Initialize(int32_t deviceNumber, const wchar_t* description, AccessMode mode)
{
    DaqDevModule* device = nullptr;
    const ErrorCode result = XDevManager::OpenDevice(description, deviceNumber, mode, device);
    if (result == Success) {
        m_deviceObject.fill(*device);
    }
    return result;
}

void DeviceCtrlImpl::startListening(DaqModule* ownersModule)
{
    m_events.open(module(), ownersModule, [this] { return !m_owner || !m_owner->isLeaving(); });
    updateListening();
}

void DeviceCtrlImpl::Deinitialize()
{
    if (DaqModule* const device = m_deviceObject.empty()) {
        m_deviceObject.awaitReturn();
        XDevManager::CloseDevice(device);
    }
}

void DeviceCtrlImpl::addEventHandler(EventId event, ZelEventHandler handler, void* user)
{
    if (isDeviceEvent(event)) {
        UserEventManager::Add(this, event, handler, user);
        updateListening();
    }
}

void DeviceCtrlImpl::removeEventHandler(EventId event, ZelEventHandler handler, void* user)
{
    if (isDeviceEvent(event)) {
        UserEventManager::Remove(this, event, handler, user);
        updateListening();
    }
}

bool DeviceCtrlImpl::hasHandler(EventId event)
{
    return UserEventManager::IsExist(this, event) || (m_owner && UserEventManager::IsExist(m_owner, event));
}

// The driver has to hear of removal and return, whichever of them the program wants to know.
void DeviceCtrlImpl::updateListening()
{
    const bool followsPlug = hasHandler(EvtDeviceRemoved) || hasHandler(EvtDeviceReconnected);
    for (EventId event : kDeviceEvents) {
        if (isPlugEvent(event) ? followsPlug : hasHandler(event)) {
            m_events.listen(event, ForHandlers);
        } else {
            m_events.stop(event, ForHandlers);
        }
    }
}

void DeviceCtrlImpl::OnKernEvent(EventId event, int purposes)
{
    if (isPlugEvent(event)) {
        XDevManager::TellPlug(module()->getNumber(), event == EvtDeviceRemoved);
    }
    if (purposes & ForReaders) {
        m_owner->wakeReaders();
    }
    if (purposes == ForReaders) {
        return;
    }
    if (isDeviceEvent(event)) {
        onDeviceEvent(event);
    } else {
        m_owner->OnKernEvent(event);
    }
}

void DeviceCtrlImpl::onDeviceEvent(EventId event)
{
    DeviceEventArgs args{event};
    UserEventManager::Fire(this, event, &args);
    if (m_owner) {
        UserEventManager::Fire(m_owner, event, &args);
    }
}

ErrorCode DeviceCtrlImpl::getText(PropertyId id, int32_t length, wchar_t* text)
{
    uint32_t size = byteSize(length);
    return PropReadHelper(module(), id, size, text, OpGet);
}

ErrorCode DeviceCtrlImpl::getDescription(int32_t length, wchar_t* text)
{
    if (isBound()) {
        return getText(CFG_Description, length, text);
    }
    uint32_t size = byteSize(length);
    return DefCopyPtr(kNoDevice, sizeof kNoDevice, text, size);
}

ErrorCode DeviceCtrlImpl::setDescription(int32_t length, const wchar_t* text)
{
    if (!text || !*text) {
        return ErrorBufferIsNull;
    }
    if (length < 1 || length > MAX_DEVICE_DESC_LEN) {
        return ErrorDataLenExceedLimit;
    }
    const Lent<DaqDevModule> device = module();
    if (device.get() == &dummyDevice()) { // the device table would take its number for all devices
        return ErrorPrivilegeNotHeld;
    }
    wchar_t description[MAX_DEVICE_DESC_LEN + 1] = {};
    wcsncpy(description, text, size_t(length));
    UpdateDeviceFieldDB(device->getNumber(), DFN_DESC, description);
    return PropWriteHelper(device, CFG_Description, byteSize(length), description, SysDB);
}

ErrorCode DeviceCtrlImpl::setStoredValue(PropertyId id, const char* field, int32_t value)
{
    const Lent<DaqDevModule> device = module();
    const ErrorCode result = writeValue(device, id, value);
    return ZelFailed(result) ? result : UpdateDeviceFieldI32DB(device->getNumber(), field, value);
}

int32_t DeviceCtrlImpl::getBusSlot()
{
    int32_t slot = -1;
    QueryDeviceFieldI32DB(module()->getNumber(), DFN_BUSSLOT, &slot); // stays without an answer
    return slot;
}

int32_t DeviceCtrlImpl::getSupportedScenarios()
{
    constexpr struct {
        ModuleType type;
        uint32_t index;
    } kPlaces[] = {{DaqAi, 0},      {DaqAo, 0},   {DaqDio, 0}, {DaqCounter, 0},
                   {DaqCounter, 1}, {DaqCali, 0}, {DaqFw, 0}};
    constexpr uint32_t kNeverTold = CtrlBufferedAi | CtrlAbsCounter;

    uint32_t kinds = 0;
    const Lent<DaqDevModule> device = module();
    for (const auto& place : kPlaces) {
        DaqModule* function = nullptr;
        if (device->GetModule(place.type, place.index, function) == Success && function) {
            kinds |= suitableKinds(*function);
        }
    }
    return int32_t(kinds & ~kNeverTold);
}

XArray* DeviceCtrlImpl::getList(PropertyId id)
{
    DaqProperty property(module(), id);
    const std::span<std::byte> bytes = property.elements<std::byte>();
    const std::span<int32_t> elements = property.elements<int32_t>();
    return bytes.empty() ? nullptr : ArrayImpl<int32_t>::makeForCaller({elements.begin(), elements.end()});
}

XArray* DeviceCtrlImpl::getBaseAddresses()
{
    std::optional<BaseAddresses> addresses = readBaseAddresses(module());
    return addresses ? ArrayImpl<int64_t>::makeForCaller(std::move(addresses->bases)) : nullptr;
}

ErrorCode DeviceCtrlImpl::getHwSpecific(const wchar_t* name, uint32_t& size, void* buffer)
{
    return PropReadHelper(module(), findHardwareSetting(name), size, buffer, OpGet);
}

ErrorCode DeviceCtrlImpl::setHwSpecific(const wchar_t* name, uint32_t size, const void* buffer)
{
    return PropWriteHelper(module(), findHardwareSetting(name), size, buffer);
}

ErrorCode DeviceCtrlImpl::getDirections(uint32_t count, int32_t* directions)
{
    uint32_t size = byteSize(count);
    return PropReadHelper(module(), CFG_DeviceRtProgrammableSignalDirections, size, directions, OpGet);
}

ErrorCode DeviceCtrlImpl::setDirections(uint32_t count, const int32_t* directions)
{
    return PropWriteHelper(module(), CFG_DeviceRtProgrammableSignalDirections, byteSize(count), directions);
}

PropertyId DeviceCtrlImpl::endpointProperty(SignalDrop endpoint, PropertyId ofEndpoint0)
{
    constexpr size_t kEndpointCount = 16;
    DaqProperty property(module(), CFG_FeatureDeviceRtSignalEndpoints);
    const std::span<SignalDrop> endpoints = property.elements<SignalDrop>();
    const auto index = size_t(std::ranges::find(endpoints, endpoint) - endpoints.begin());
    if (index >= std::min(endpoints.size(), kEndpointCount)) {
        throw RefusedArgument{ErrorParamOutOfRange};
    }
    return PropertyId(ofEndpoint0 + index);
}
