#include "drivers/zelkoda/fused/fused_device.h"

#include "drivers/zelkoda/fused/device_events.h"
#include "drivers/zelkoda/fused/fused_module.h"
#include "drivers/zelkoda/fused/fusion.h"

namespace KodaFused {

namespace {

constexpr uint32_t kEndpoints = 8;

class FusedDevice final : public DaqDevModule {
public:
    FusedDevice(int32_t number, std::unique_ptr<Chassis> chassis);

    // First of all. When it fails, the device must be closed.
    ErrorCode shareClock();

    int32_t getNumber() override { return m_number; }
    AccessMode getMode() override { return m_chassis->mode(); }
    ErrorCode PropAccess(PropertyId id, uint32_t& size, void* buffer, uint32_t flags) override;
    ErrorCode EventGetHandle(EventId id, HANDLE& handle) override;
    ErrorCode EventGetStatus(EventId id, EventStatus& status) override;
    ErrorCode EventClearFlag(EventId id, EventStatus& status) override { return EventGetStatus(id, status); }
    void Close() override;
    ErrorCode Refresh() override;
    ErrorCode Reset(uint32_t state) override;
    ErrorCode GetModule(ModuleType type, uint32_t index, DaqModule*& module) override;
    ErrorCode OnDeviceStateChanged(int32_t state) override;

private:
    ErrorCode property(const PropertyAccess& access);
    ErrorCode description(const PropertyAccess& access) const;
    ErrorCode setSource(uint32_t endpoint, const PropertyAccess& access);
    void stopFunctions();

    const int32_t m_number;
    const std::unique_ptr<Chassis> m_chassis;
    FunctionGroup m_functions;
    const std::shared_ptr<DaqModule> m_modules[3];
    DeviceEvents m_events;
};

FusedDevice::FusedDevice(int32_t number, std::unique_ptr<Chassis> chassis)
    : m_number(number)
    , m_chassis(std::move(chassis))
    , m_functions(*m_chassis)
    , m_modules{makeAnalogInput(*m_chassis, m_functions), makeAnalogOutput(*m_chassis, m_functions),
                makeDigitalLines(*m_chassis, m_functions)}
    , m_events(number, *m_chassis, [this] { stopFunctions(); })
{
    if (m_chassis->writable()) {
        m_events.followPlugs(true);
    }
}

ErrorCode FusedDevice::shareClock()
{
    const std::lock_guard hold(*m_chassis);
    const ErrorCode result = m_chassis->shareClock();
    Refresh(); // a reader's children tell their rates by the shared time base
    if (m_chassis->writable()) {
        m_functions.settleRate(); // the children come with those of their last runs
    }
    return result;
}

void FusedDevice::Close()
{
    m_events.stop();
    guarded([this] {
        const std::lock_guard hold(*m_chassis);
        m_functions.release();
        m_chassis->restoreRoutes();
    });
    delete this;
}

void FusedDevice::stopFunctions()
{
    const std::lock_guard hold(*m_chassis);
    guarded([this] { m_functions.stop(StopAtOnce); });
}

ErrorCode FusedDevice::GetModule(ModuleType type, uint32_t index, DaqModule*& module)
{
    if (index != 0) {
        return ErrorFuncNotSpted;
    }
    module = nullptr;
    for (const auto& own : m_modules) {
        if (own->getType() == type && !m_chassis->children(type).empty()) {
            module = own.get();
        }
    }
    return module ? Success : ErrorFuncNotSpted;
}

ErrorCode FusedDevice::Refresh()
{
    const std::lock_guard hold(*m_chassis);
    for (const Chassis::Slot& slot : m_chassis->slots()) {
        slot.device->Refresh(); // it does something only in `ModeRead`
    }
    return Success;
}

// The children give up their rings, so the functions must not go on using them.
ErrorCode FusedDevice::Reset(uint32_t state)
{
    const std::lock_guard hold(*m_chassis);
    m_functions.release();
    ErrorCode first = Success;
    for (const Chassis::Slot& slot : m_chassis->slots()) {
        keepFirst(first, slot.device->Reset(state));
    }
    m_functions.settleRate();
    return first;
}

ErrorCode FusedDevice::OnDeviceStateChanged(int32_t state)
{
    const std::lock_guard hold(*m_chassis);
    for (const Chassis::Slot& slot : m_chassis->slots()) {
        slot.device->OnDeviceStateChanged(state);
    }
    return Success;
}

ErrorCode FusedDevice::EventGetHandle(EventId id, HANDLE& handle)
{
    return m_events.handle(id, handle);
}

ErrorCode FusedDevice::EventGetStatus(EventId id, EventStatus&)
{
    return id == EvtPropertyChanged ? Success : ErrorEventNotSpted;
}

ErrorCode FusedDevice::PropAccess(PropertyId id, uint32_t& size, void* buffer, uint32_t flags)
{
    const std::lock_guard hold(*m_chassis);
    return property({id, size, buffer, flags});
}

ErrorCode FusedDevice::property(const PropertyAccess& access)
{
    DaqDevModule& master = m_chassis->master();
    const auto passOn = [&] {
        return master.PropAccess(access.id, access.size, access.buffer, access.flags);
    };
    if (const uint32_t endpoint = uint32_t(access.id) - CFG_DeviceRtEndpoint0Source; endpoint < kEndpoints) {
        return access.reads() ? passOn() : setSource(endpoint, access);
    }
    switch (access.id) {
    case CFG_Description:
        return description(access);
    case CFG_DeviceProductID:
        return access.reads() ? access.answer(ProductKODAFused) : ErrorPropReadOnly;
    case CFG_DeviceBoardID:
        return access.reads() ? access.answer(chassisOf(ask<int32_t>(master, access.id).value_or(-1)))
                              : ErrorPropReadOnly;
    case CFG_DeviceDriverVersion:
    case CFG_DeviceDllVersion:
    case CFG_DeviceLocation:
    case CFG_DeviceRtProgrammableSignalDirections:
    case CFG_DeviceSignalOverallNoiseFilterBlockTime:
        return passOn();
    default:
        return access.answerStored(ProductKODAFused, DaqDevice);
    }
}

ErrorCode FusedDevice::description(const PropertyAccess& access) const
{
    auto* const text = static_cast<wchar_t*>(access.buffer);
    if (access.reads()) {
        return DeviceGetDescription(m_number, &access.size, text);
    }
    return text ? DeviceSetDescription(m_number, access.size, text) : ErrorBufferIsNull;
}

// The configuration database lists the fused device's own endpoints and their sources.
ErrorCode FusedDevice::setSource(uint32_t endpoint, const PropertyAccess& access)
{
    SignalDrop source;
    if (ErrorCode refusal = access.take(source)) {
        return refusal;
    }
    const auto sources =
        askList<SignalDrop>(*this, PropertyId(CFG_FeatureDeviceRtEndpoint0Sources + endpoint));
    if (!contains(sources.list, source)) {
        return sources.result ? sources.result : ErrorPropValueNotSpted;
    }
    const auto endpoints = askList<SignalDrop>(*this, CFG_FeatureDeviceRtSignalEndpoints).list;
    if (endpoint >= endpoints.size()) {
        return ErrorPropNotSpted;
    }
    m_functions.shared.changes +=
        endpoints[endpoint] == SignalTimeBase; // a preparation puts the common one back
    return m_chassis->route(endpoints[endpoint], source);
}

} // namespace

ErrorCode openFusedDevice(int32_t deviceNumber, AccessMode mode, DaqDevModule*& device)
{
    device = nullptr;
    auto chassis = std::make_unique<Chassis>();
    if (ErrorCode result = chassis->open(deviceNumber, mode)) {
        return result;
    }
    auto* const opened = new FusedDevice(deviceNumber, std::move(chassis));
    if (ErrorCode result = guarded([&] { return opened->shareClock(); })) {
        opened->Close();
        return result;
    }
    device = opened;
    return Success;
}

} // namespace KodaFused
