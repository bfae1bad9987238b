// From a module's event objects to the handlers of the program.
//
// `KernEventMonitor` waits on the event objects and calls the controls' callbacks; the controls look at the
// module's state and call the program's handlers, which `UserEventManager` keeps.
#ifndef EVENT_MONITOR_H
#define EVENT_MONITOR_H

#include <atomic>
#include <optional>
#include <set>

#include "user/zelutil.h"

// The device was unplugged, or is back.
constexpr bool isPlugEvent(EventId id)
{
    return id == EvtDeviceRemoved || id == EvtDeviceReconnected;
}

using KernCallback = void (*)(EventId id, void* user);
using UserHandler = void (*)(void* sender, void* eventArgs, void* user);

// Each device number has one dispatcher thread. It calls the callbacks of a signalled event one at a time,
// in the order of their registration, and holds no lock meanwhile: a callback may register, unregister
// (itself too), open and close devices.
class KernEventMonitor {
public:
    // An event from before the first registration of its object is not delivered, unless it is a removal or
    // return. Callbacks of one object hear the identifier of that registration. `ErrorMemoryNotEnough` when
    // the device number has 189 event objects and can't take more; or when a thread can't be started, which
    // the next registration tries again.
    static ErrorCode Register(int32_t deviceNumber, HANDLE event, EventId id, KernCallback callback,
                              void* user);
    // No call begins after it, and the module may close an event object that has no callback left. A null
    // `user` stands for any.
    static void Unregister(int32_t deviceNumber, EventId id, KernCallback callback, void* user);

    // Waits for the calls that run now, for any device and for one event or any; the caller holds no lock
    // that they may want. A callback doesn't wait for itself, nor for one that waits for it: that answers
    // false.
    static bool AwaitCalls(KernCallback callback, void* user, std::optional<EventId> id = {});

    // Whether the calling thread is a dispatcher.
    static bool IsDispatcher();

    // For a callback that can't do anything about its signal yet: the same one comes again, behind the
    // others, up to 40 times.
    static void Repeat();

    // Signals are numbered as they come. The call that this dispatcher makes is for those up to the first
    // number. The second one is that of the device's last signal so far.
    static uint64_t DispatchedSignal();
    static uint64_t LastSignal(int32_t deviceNumber);

    // Counts the signals of `EvtDeviceRemoved` as they come, also while the dispatcher is busy.
    static const std::atomic<uint32_t>& Removals(int32_t deviceNumber);
};

// The program's handlers, by sender and event.
class UserEventManager {
public:
    // A handler that is there already is not added again; a null `user` stands for any then. A null handler
    // is ignored.
    static void Add(void* sender, EventId id, UserHandler handler, void* user);
    // Removes one handler; a null `user` stands for any when none was added with null. A call that is
    // running goes on.
    static void Remove(void* sender, EventId id, UserHandler handler, void* user);
    static void RemoveAll(void* sender);
    static bool IsExist(void* sender, EventId id);
    // The events that have handlers.
    static std::set<EventId> EventsOf(void* sender);
    // Calls the handlers in the order in which they were added.
    static void Fire(void* sender, EventId id, void* eventArgs);
};

#endif
