// The events of a fused device itself: it is removed with any child, and back when no child is missing.
#ifndef KODA_FUSED_DEVICE_EVENTS_H
#define KODA_FUSED_DEVICE_EVENTS_H

#include "drivers/zelkoda/fused/chassis.h"
#include "drivers/zelkoda/fused/event_monitor.h"

namespace KodaFused {

// `onRemoval` runs on a monitor's thread and may take the device's lock, so nobody who holds that calls
// these.
class DeviceEvents {
public:
    DeviceEvents(int32_t deviceNumber, const Chassis& chassis, std::function<void()> onRemoval);
    ~DeviceEvents() { stop(); }

    ErrorCode handle(EventId id, HANDLE& handle);
    // A writer watches its children's plugs from the beginning, since it must stop their runs whether a
    // program listens or not. A reader does from the first request on.
    void followPlugs(bool follows);
    void stop();

private:
    struct Plugs;

    const int32_t m_deviceNumber;
    const std::function<void()> m_onRemoval;
    std::vector<DaqModule*> m_children;
    const std::shared_ptr<Plugs> m_plugs;
    OwnEvent m_settingsChanged;
    EventMonitor m_settings{[this](EventId, uint32_t) { SetEvent(m_settingsChanged.get()); }};
};

} // namespace KodaFused

#endif
