#include "drivers/zelkoda/fused/device_events.h"

#include <set>

#include "drivers/common/device/per_device.h"

namespace KodaFused {

// A child's removal or return wakes just one of those who wait for it, and a process can have a fused device
// open twice, for reading and for writing. So one thread waits for both objects, which share the events.
struct DeviceEvents::Plugs : PerDevice<Plugs> {
    void notify(EventId id, uint32_t child);

    std::vector<DeviceEvents*> followers;
    std::set<uint32_t> missing;
    OwnEvent events[EvtDeviceReconnected + 1];
    EventMonitor monitor{[this](EventId id, uint32_t child) { notify(id, child); }};
};

DeviceEvents::DeviceEvents(int32_t deviceNumber, const Chassis& chassis, std::function<void()> onRemoval)
    : m_deviceNumber(deviceNumber)
    , m_onRemoval(std::move(onRemoval))
    , m_plugs(Plugs::of(deviceNumber))
{
    for (const Chassis::Slot& slot : chassis.slots()) {
        m_children.push_back(slot.device.get());
    }
}

ErrorCode DeviceEvents::handle(EventId id, HANDLE& handle)
{
    handle = nullptr;
    if (uint32_t(id) > EvtPropertyChanged) {
        return ErrorEventNotSpted;
    }
    if (id == EvtPropertyChanged) {
        const std::lock_guard rest(m_settings);
        if (!m_settingsChanged) {
            m_settingsChanged = makeEvent();
        }
        if (ErrorCode refusal = m_settings.watch(id, m_children)) {
            return refusal;
        }
        handle = m_settingsChanged.get();
    } else {
        followPlugs(true);
        handle = m_plugs->events[id].get(); // it stays as long as this object follows
    }
    return handle ? Success : ErrorMemoryNotEnough;
}

void DeviceEvents::stop()
{
    const std::lock_guard rest(m_settings);
    m_settings.forget();
    followPlugs(false);
}

// The first follower's children stand for those of all. A device that closes leaves without taking memory.
void DeviceEvents::followPlugs(bool follows)
{
    const std::lock_guard rest(m_plugs->monitor);
    std::erase(m_plugs->followers, this);
    if (follows) {
        m_plugs->followers.push_back(this);
    }
    if (m_plugs->followers.empty()) {
        m_plugs->monitor.forget();
        m_plugs->missing.clear();
        std::ranges::for_each(m_plugs->events, [](OwnEvent& event) { event.reset(); });
        return;
    }
    for (const EventId id : {EvtDeviceRemoved, EvtDeviceReconnected}) {
        if (OwnEvent& event = m_plugs->events[id]; !event) {
            event.reset(DeviceCreatePnpEvent(uint32_t(id), ProductKODAFused, m_deviceNumber));
        }
        m_plugs->monitor.watch(id, m_plugs->followers.front()->m_children);
    }
}

void DeviceEvents::Plugs::notify(EventId id, uint32_t child)
{
    if (id == EvtDeviceRemoved) {
        missing.insert(child);
        std::ranges::for_each(followers, [](DeviceEvents* each) { each->m_onRemoval(); });
    } else {
        missing.erase(child);
    }
    const HANDLE event = events[id].get();
    if (event && (id == EvtDeviceRemoved || missing.empty())) {
        SetEvent(event);
    }
}

} // namespace KodaFused
