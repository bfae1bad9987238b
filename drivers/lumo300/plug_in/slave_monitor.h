// The events of a remote device. The master tells nobody when a slave leaves the bus, so a thread asks.
#ifndef LUMO_SLAVE_MONITOR_H
#define LUMO_SLAVE_MONITOR_H

#include "drivers/common/device/x_thread.h"
#include "drivers/lumo300/plug_in/remote_module.h"
#include "user/zelutil.h"

namespace lumo {

class SlaveMonitor {
public:
    explicit SlaveMonitor(VeskoDevStruct& device)
        : m_device(device)
    {
    }
    ~SlaveMonitor();

    static bool offers(EventId id)
    {
        return id == EvtDeviceRemoved || id == EvtDeviceReconnected || id == EvtPropertyChanged;
    }

    // Makes the event on its first request. `EvtPropertyChanged` is never signalled.
    ErrorCode handle(EventId id, HANDLE& handle);

private:
    void watch();
    bool isRunning() const;
    bool staysAway() const;
    void signal(EventId id) const;

    VeskoDevStruct& m_device;
    std::mutex m_lock;                    // for making events
    std::atomic<HANDLE> m_events[3] = {}; // by their ids
    XThread m_thread;
};

} // namespace lumo

#endif
