#include "cscl/dio/shared_snapshots.h"

#include <map>
#include <mutex>

namespace {

// Never destroyed: a handler may stop its snapshots while the process ends.
std::mutex& usersMutex = *new std::mutex; // held over the module's start and stop
auto& usersOf = *new std::map<std::pair<DaqDioModule*, EventId>, uint32_t>;

// An event that came while nobody heard it has no snapshot, but its object is still signalled.
void forgetSignal(DaqDioModule& module, EventId event)
{
    HANDLE handle = nullptr;
    if (module.EventGetHandle(event, handle) == Success) {
        ResetEvent(handle);
    }
}

} // namespace

ErrorCode startSnapshots(DaqDioModule& module, EventId event, uint32_t ports, uint8_t*& snapshot)
{
    const std::lock_guard lock(usersMutex);
    uint32_t& users = usersOf[{&module, event}];
    const ErrorCode result = module.DiSnapStart(event, 0, ports, &snapshot);
    if (ZelFailed(result)) {
        return result;
    }
    if (users == 0) {
        forgetSignal(module, event);
    }
    users++;
    return result;
}

ErrorCode stopSnapshots(DaqDioModule& module, EventId event)
{
    const std::lock_guard lock(usersMutex);
    const auto users = usersOf.find({&module, event});
    if (--users->second != 0) {
        return Success;
    }
    usersOf.erase(users);
    return module.DiSnapStop(event);
}
