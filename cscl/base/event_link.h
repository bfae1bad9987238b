// The kernel events that one control hears: those of its device and those of its module.
//
// The link has the rule for the life of a control beside its handlers. It is opened when the control is
// completely bound, and closed before anything is taken apart; while it is closed nothing can be listened
// to, and no event comes.
#ifndef CSCL_EVENT_LINK_H
#define CSCL_EVENT_LINK_H

#include <atomic>
#include <functional>
#include <map>
#include <mutex>
#include <vector>

#include "user/daq_module.h"

constexpr EventId kDeviceEvents[] = {EvtDeviceRemoved, EvtDeviceReconnected, EvtPropertyChanged};

constexpr bool isDeviceEvent(EventId event)
{
    return event >= EvtDeviceRemoved && event <= EvtPropertyChanged;
}

// What an event is listened to for.
enum EventPurpose {
    ForHandlers = 1,
    ForReaders = 2, // threads that wait for data, or for the end of a run
    ForSnapshots = 4,
};

class EventLink {
public:
    // Runs on the device's dispatcher thread.
    using Hear = std::function<void(EventId event, int purposes)>;

    explicit EventLink(Hear hear)
        : m_hear(std::move(hear))
    {
    }

    // A device control by itself has no module. `isWanted` is false when another thread lets go already: its
    // `close` may have come first.
    void open(DaqDevModule& device, DaqModule* module, const std::function<bool()>& isWanted);
    // Withdraws all events and waits for those that are being heard, but for the calling thread's own. False
    // when one is left whose thread waits for the calling handler to return.
    bool close();
    // At once when no event is being heard, else after the last one, on its thread. It may delete the link.
    void whenQuiet(std::function<void()> action);

    // `ErrorFuncNotInited` while closed, `ErrorEventNotSpted` when the source doesn't have the event. After
    // `ErrorMemoryNotEnough` the event may still come to be heard, unless it is withdrawn.
    ErrorCode listen(EventId event, EventPurpose purpose);
    // False when the event was not listened to for this purpose.
    bool withdraw(EventId event, EventPurpose purpose);
    // Withdraws and waits, as `close` does, so the caller holds no lock that a handler may want.
    void stop(EventId event, EventPurpose purpose);
    // The waiting of `stop` alone, for who has withdrawn the event under a lock.
    void await(EventId event);

    // Makes the call that starts a run. What was signalled before belongs to former runs, unless the call
    // fails. `isOfFormerRun` tells that of the event that is being heard.
    ErrorCode startRun(const std::function<ErrorCode()>& start);
    bool isOfFormerRun() const;

private:
    static void call(EventId event, void* link);

    bool withdrawAll();

    const Hear m_hear;
    std::mutex m_mutex;               // of all that follows; never held while an event is heard
    DaqDevModule* m_device = nullptr; // null while closed
    DaqModule* m_module = nullptr;
    std::map<EventId, int> m_purposes;
    int m_calls = 0; // two when a handler has bound the control to another device
    std::vector<std::function<void()>> m_whenQuiet;

    std::atomic<uint64_t> m_lastOfFormerRun = 0;
};

#endif
