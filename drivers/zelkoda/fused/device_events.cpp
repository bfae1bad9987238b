#include "drivers/zelkoda/fused/device_events.h"

#include <map>

namespace KodaFused {

// They live as long as the process, since monitors' threads use them.
DeviceEvents::Listeners& DeviceEvents::listenersTo(int32_t deviceNumber)
{
    static std::mutex lock;
    static auto& devices = *new std::map<int32_t, Listeners>;
    const std::lock_guard hold(lock);
    return devices[deviceNumber];
}

DeviceEvents::DeviceEvents(int32_t deviceNumber, const Chassis& chassis, std::function<void()> onRemoval)
    : m_deviceNumber(deviceNumber)
    , m_onRemoval(std::move(onRemoval))
    , m_listeners(listenersTo(deviceNumber))
    , m_monitor([this](EventId id, uint32_t child) { notify(id, child); })
{
    for (const Chassis::Slot& slot : chassis.slots()) {
        m_children.push_back(slot.device.get());
    }
    if (chassis.writable()) {
        watch({EvtDeviceRemoved, EvtDeviceReconnected});
    }
    const std::lock_guard hold(m_listeners.lock);
    m_listeners.all.push_back(this);
}

ErrorCode DeviceEvents::handle(EventId id, HANDLE& handle)
{
    handle = nullptr;
    if (uint32_t(id) >= std::size(m_events)) {
        return ErrorEventNotSpted;
    }
    if (id == EvtPropertyChanged) {
        watch({id});
    } else {
        watch({EvtDeviceRemoved, EvtDeviceReconnected}); // it takes both to know who is missing
    }
    const std::lock_guard hold(m_listeners.lock);
    OwnEvent& event = m_events[id];
    if (!event) {
        event = id == EvtPropertyChanged
                    ? makeEvent()
                    : OwnEvent(DeviceCreatePnpEvent(uint32_t(id), ProductKODAFused, m_deviceNumber));
    }
    handle = event.get();
    return handle ? Success : ErrorMemoryNotEnough;
}

void DeviceEvents::watch(std::initializer_list<EventId> ids)
{
    const std::lock_guard hold(m_monitorLock);
    m_monitor.stop();
    for (const EventId id : ids) {
        m_monitor.watch(id, m_children);
    }
    m_monitor.start();
}

void DeviceEvents::stop()
{
    const std::lock_guard holdMonitor(m_monitorLock);
    m_monitor.stop();
    m_monitor.forget();
    const std::lock_guard holdListeners(m_listeners.lock);
    std::erase(m_listeners.all, this);
}

// Both objects have the same events for removal and return, since these go by a name.
void DeviceEvents::notify(EventId id, uint32_t child)
{
    const std::lock_guard hold(m_listeners.lock);
    HANDLE event = nullptr;
    for (DeviceEvents* const each : m_listeners.all) {
        const bool concerned = id != EvtPropertyChanged || each == this;
        if (const HANDLE own = concerned ? each->follow(id, child) : nullptr) {
            event = own;
        }
    }
    if (event) {
        SetEvent(event);
    }
}

HANDLE DeviceEvents::follow(EventId id, uint32_t child)
{
    if (id == EvtDeviceRemoved) {
        m_missing.insert(child);
        m_onRemoval();
    } else if (id == EvtDeviceReconnected) {
        m_missing.erase(child);
    }
    return id != EvtDeviceReconnected || m_missing.empty() ? m_events[id].get() : nullptr;
}

} // namespace KodaFused
