// The events of a remote device. The master tells nobody when a slave leaves the bus, so a thread asks.
#ifndef LUMO_SLAVE_MONITOR_H
#define LUMO_SLAVE_MONITOR_H

#include "drivers/common/device/x_thread.h"
#include "drivers/lumo300/modules/slave.h"
#include "user/zelutil.h"

namespace lumo {

class SlaveMonitor {
public:
    explicit SlaveMonitor(const Slave& slave)
        : m_slave(slave)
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

    const Slave& m_slave;
    std::mutex m_lock;                    // for making events
    std::atomic<HANDLE> m_events[3] = {}; // by their ids
    XThread m_thread;
};

} // namespace lumo

#endif
