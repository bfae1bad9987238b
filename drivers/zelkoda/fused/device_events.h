// The events of a fused device itself: it is removed with any child, and back when no child is missing.
#ifndef KODA_FUSED_DEVICE_EVENTS_H
#define KODA_FUSED_DEVICE_EVENTS_H

#include <set>

#include "drivers/zelkoda/fused/chassis.h"
#include "drivers/zelkoda/fused/event_monitor.h"

namespace KodaFused {

// `onRemoval` runs on its thread and may take the device's lock, so nobody who holds that calls these.
class DeviceEvents {
public:
    DeviceEvents(int32_t deviceNumber, const Chassis& chassis, std::function<void()> onRemoval);

    // The children are watched from the first request on.
    ErrorCode handle(EventId id, HANDLE& handle);
    void stop();

private:
    void notify(EventId id, uint32_t child);

    const int32_t m_deviceNumber;
    const std::function<void()> m_onRemoval;
    std::vector<DaqModule*> m_children;

    std::mutex m_lock; // for callers
    OwnEvent m_events[EvtPropertyChanged + 1];
    std::set<uint32_t> m_missing;
    DaqEventMonitor m_monitor;
};

} // namespace KodaFused

#endif
