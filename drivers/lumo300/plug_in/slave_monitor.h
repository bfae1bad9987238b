// The events of a remote device. The master tells nobody when a slave leaves the bus, so a thread asks.
#ifndef LUMO_SLAVE_MONITOR_H
#define LUMO_SLAVE_MONITOR_H

#include "drivers/common/device/x_thread.h"
#include "drivers/lumo300/plug_in/remote_module.h"
#include "user/zelutil.h"

namespace lumo {

class SlaveMonitor {
public:
    explicit SlaveMonitor(RemoteDevice& device)
        : m_device(device)
    {
    }
    ~SlaveMonitor();

    static bool offers(EventId id)
    {
        return id == EvtDeviceRemoved || id == EvtDeviceReconnected || id == EvtPropertyChanged;
    }

    // Makes the event on its first request. `EvtPropertyChanged` is never signalled. Who begins to listen
    // doesn't hear of a removal that is over, nor of a return that is.
    ErrorCode handle(EventId id, HANDLE& handle);

private:
    void watch();
    bool isRunning() const;
    bool staysAway() const;
    void report(bool present);

    RemoteDevice& m_device;
    std::mutex m_lock;       // for the two that follow
    HANDLE m_events[3] = {}; // by their ids
    bool m_present = true;   // as far as the events tell; only the thread changes it
    XThread m_thread;
};

} // namespace lumo

#endif
