// What a device notes for a control at chosen events: the levels of its ports, or its counts.
//
// The kernel driver takes the snapshots of an event once for all controls that hear it, be they readers or
// writers: from the first one's start to the last one's stop.
#ifndef CSCL_SNAPSHOTS_H
#define CSCL_SNAPSHOTS_H

#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <span>

#include "cscl/base/daq_ctrl_base.h"

class Snapshots {
public:
    // The module's operations. `start` tells where the module leaves the snapshots; where it tells nothing,
    // they are stopped again.
    using Start =
        std::function<ErrorCode(DaqModule& module, EventId event, std::span<const std::byte>& memory)>;
    using Stop = std::function<ErrorCode(DaqModule& module, EventId event)>;

    Snapshots(DaqCtrlBaseImpl& control, Start start, Stop stop)
        : m_control(control)
        , m_start(std::move(start))
        , m_stop(std::move(stop))
    {
    }

    // The control hears the event from now on. `ErrorFuncBusy` while another thread is stopping it.
    ErrorCode start(EventId event);
    // Stops one or all, and waits for the handlers that are running for them. Answers the last failure.
    ErrorCode stop(std::optional<EventId> event = {});
    // Copies the latest one and answers its size, which is 0 for an event that isn't started.
    size_t copy(EventId event, std::span<std::byte> target);

private:
    struct Entry {
        std::span<const std::byte> memory;
        bool isEnding = false;
    };

    ErrorCode release(DaqModule& module, EventId event);

    DaqCtrlBaseImpl& m_control;
    const Start m_start;
    const Stop m_stop;
    std::mutex m_lock; // of the next; not held while handlers are waited for
    std::map<EventId, Entry> m_entries;
};

#endif
