#include "drivers/zelkoda/fused/device_events.h"

namespace KodaFused {

DeviceEvents::DeviceEvents(int32_t deviceNumber, const Chassis& chassis, std::function<void()> onRemoval)
    : m_deviceNumber(deviceNumber)
    , m_onRemoval(std::move(onRemoval))
    , m_monitor([this](EventId id, uint32_t child) { notify(id, child); })
{
    for (const Chassis::Slot& slot : chassis.slots()) {
        m_children.push_back(slot.device.get());
    }
}

ErrorCode DeviceEvents::handle(EventId id, HANDLE& handle)
{
    handle = nullptr;
    if (uint32_t(id) >= std::size(m_events)) {
        return ErrorEventNotSpted;
    }
    const std::lock_guard hold(m_lock);
    OwnEvent& event = m_events[id];
    if (!event) {
        event = id == EvtPropertyChanged
                    ? makeEvent()
                    : OwnEvent(DeviceCreatePnpEvent(uint32_t(id), ProductKODAFused, m_deviceNumber));
    }
    if (!event) {
        return ErrorMemoryNotEnough;
    }
    m_monitor.Stop();
    m_monitor.watch(id, m_children);
    m_monitor.start();
    handle = event.get();
    return Success;
}

void DeviceEvents::stop()
{
    const std::lock_guard hold(m_lock);
    m_monitor.Stop();
    m_monitor.forget();
}

void DeviceEvents::notify(EventId id, uint32_t child)
{
    if (id == EvtDeviceRemoved) {
        m_missing.insert(child);
        m_onRemoval();
    } else if (id == EvtDeviceReconnected) {
        m_missing.erase(child);
    }
    if (id != EvtDeviceReconnected || m_missing.empty()) {
        SetEvent(m_events[id].get());
    }
}

} // namespace KodaFused
