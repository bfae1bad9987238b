// A thread that waits for events of the children and tells its owner of each.
#ifndef KODA_FUSED_EVENT_MONITOR_H
#define KODA_FUSED_EVENT_MONITOR_H

#include <algorithm>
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

// It is a lock, and rests while somebody holds it. Only then may change what it watches, and what `notify`
// uses. One wait has room for three events of all modules of a full chassis.
class EventMonitor {
public:
    using Notify = std::function<void(EventId id, uint32_t child)>;

    explicit EventMonitor(Notify notify)
        : m_notify(std::move(notify))
    {
    }
    ~EventMonitor() { stop(); }

    // When it returns, the owner has been told of all that was signalled before.
    void lock();
    void unlock();
    // False when no thread could be made for it since.
    bool watches() const { return m_watched.empty() || m_thread.running(); }

    // In place of what was watched for this event, which takes no memory for as many children. Nothing is
    // when a child refuses its handle.
    ErrorCode watch(EventId id, std::span<DaqModule* const> children);
    // Drops what the children have signalled so far.
    void skipPast(EventId id) { std::ranges::for_each(m_watched[id], ResetEvent); }
    void forget() { m_watched.clear(); }

private:
    void stop();
    void run() const;

    const Notify m_notify;
    std::mutex m_lock;
    std::map<EventId, std::vector<HANDLE>> m_watched; // a handle of each child
    OwnEvent m_wake;
    XThread m_thread;
};

} // namespace KodaFused

#endif
