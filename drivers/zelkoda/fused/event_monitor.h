// A thread that waits for events of the children and tells its owner of each.
#ifndef KODA_FUSED_EVENT_MONITOR_H
#define KODA_FUSED_EVENT_MONITOR_H

#include <map>
#include <memory>
#include <span>
#include <vector>

#include "drivers/common/device/x_thread.h"
#include "user/daq_module.h"

namespace KodaFused {

struct EventCloser {
    void operator()(HANDLE event) const { CloseHandle(event); }
};
using OwnEvent = std::unique_ptr<void, EventCloser>;

OwnEvent makeEvent(); // null when that fails

// It has no lock. The owner changes what is watched, and what `notify` uses, only while it is stopped. One
// wait has room for three events of all modules of a full chassis.
class EventMonitor {
public:
    using Notify = std::function<void(EventId id, uint32_t child)>;

    explicit EventMonitor(Notify notify)
        : m_notify(std::move(notify))
    {
    }
    ~EventMonitor() { stop(); }

    // In place of what was watched for this event. Nothing changes when a child refuses its handle.
    ErrorCode watch(EventId id, std::span<DaqModule* const> children);
    // Drops what the children have signalled so far.
    void skipPast(EventId id) const;
    void forget() { m_watched.clear(); }

    void start();
    // When it returns, the owner has been told of all that was signalled before.
    void stop();

private:
    void run() const;

    const Notify m_notify;
    std::map<EventId, std::vector<HANDLE>> m_watched; // a handle of each child
    OwnEvent m_wake;
    XThread m_thread;
};

} // namespace KodaFused

#endif
