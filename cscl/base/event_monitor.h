// From a module's event objects to the handlers of the program.
//
// `KernEventMonitor` waits on the event objects and calls the controls' callbacks; the controls look at the
// module's state and call the program's handlers, which `UserEventManager` keeps.
#ifndef EVENT_MONITOR_H
#define EVENT_MONITOR_H

#include "user/zelutil.h"

using KernCallback = void (*)(EventId id, void* user);
using UserHandler = void (*)(void* sender, void* eventArgs, void* user);

// Each device number has one dispatcher thread. It calls the callbacks of a signalled event one at a time,
// in the order of their registration, and holds no lock meanwhile: a callback may register, unregister
// (itself too), open and close devices.
class KernEventMonitor {
public:
    // True when the event object is watched from now on, false when it was already, or when the device
    // number has 189 of them and can't take more. Callbacks of one event object hear the identifier of its
    // first registration.
    static bool Register(int32_t deviceNumber, HANDLE event, EventId id, KernCallback callback, void* user);

    // Once it has returned, the callback doesn't run any more, and the module may close an event object that
    // has no callback left. A null `user` stands for any. The caller holds no lock that a callback may want.
    static void Unregister(int32_t deviceNumber, EventId id, KernCallback callback, void* user);
    // The same for all events, those too that the callback registers or has unregistered while it still runs.
    static void Unregister(int32_t deviceNumber, KernCallback callback, void* user);
};

// The program's handlers, by sender and event.
class UserEventManager {
public:
    // A handler that is there already is not added again; a null `user` stands for any then.
    static void Add(void* sender, EventId id, UserHandler handler, void* user);
    // Removes one handler; a null `user` stands for any when none was added with null. A call that is
    // running goes on.
    static void Remove(void* sender, EventId id, UserHandler handler, void* user);
    static void Remove(void* sender, EventId id);
    static bool IsExist(void* sender, EventId id);
    // Calls the handlers in the order in which they were added.
    static void Fire(void* sender, EventId id, void* eventArgs);
};

#endif
