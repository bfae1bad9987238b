// The events of a fused device itself: it is removed with any child, and back when no child is missing.
#ifndef KODA_FUSED_DEVICE_EVENTS_H
#define KODA_FUSED_DEVICE_EVENTS_H

#include <set>

#include "drivers/zelkoda/fused/chassis.h"
#include "drivers/zelkoda/fused/event_monitor.h"

namespace KodaFused {

// `onRemoval` runs on a monitor's thread and may take the device's lock, so nobody who holds that calls
// these.
class DeviceEvents {
public:
    // A writer watches its children from the beginning, since it must stop their runs whether a program
    // listens or not. A reader does from the first request on.
    DeviceEvents(int32_t deviceNumber, const Chassis& chassis, std::function<void()> onRemoval);
    ~DeviceEvents() { stop(); }

    ErrorCode handle(EventId id, HANDLE& handle);
    void stop();

private:
    void watch(std::initializer_list<EventId> ids);
    void notify(EventId id, uint32_t child);
    HANDLE follow(EventId id, uint32_t child); // answers the event to set, if any

    const int32_t m_deviceNumber;
    const std::function<void()> m_onRemoval;
    std::vector<DaqModule*> m_children;

    // A child's removal or return wakes just one of those who wait for it, and a process can have a fused
    // device open twice, for reading and for writing. So whoever hears it tells the other.
    struct Listeners {
        std::mutex lock;
        std::vector<DeviceEvents*> all;
    };
    static Listeners& listenersTo(int32_t deviceNumber);
    Listeners& m_listeners;

    // Guarded by its lock
    OwnEvent m_events[EvtPropertyChanged + 1];
    std::set<uint32_t> m_missing;

    std::mutex m_monitorLock;
    EventMonitor m_monitor;
};

} // namespace KodaFused

#endif
