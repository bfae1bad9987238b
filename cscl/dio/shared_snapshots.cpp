#include "cscl/dio/shared_snapshots.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <tuple>
#include <vector>

namespace {

// The readers and the writers of a device have modules of their own, which share the kernel driver.
using Source = std::tuple<int32_t, int32_t, EventId>; // numbers of device and module
using Users = std::vector<DaqDioModule*>;             // the module of each control

// Never destroyed: a handler may stop its snapshots while the process ends.
std::mutex& usersMutex = *new std::mutex; // held over the module's start and stop
auto& usersOf = *new std::map<Source, Users>;

Source sourceOf(DioCtrlBaseImpl& control, EventId event)
{
    return {control.device().module()->getNumber(), control.dio()->getNumber(), event};
}

// An event that came while nobody heard it has no snapshot, but its object is still signalled.
void forgetSignal(DaqDioModule& module, EventId event)
{
    HANDLE handle = nullptr;
    if (module.EventGetHandle(event, handle) == Success) {
        ResetEvent(handle);
    }
}

} // namespace

ErrorCode startSnapshots(DioCtrlBaseImpl& control, EventId event, uint8_t*& snapshot)
{
    const std::lock_guard lock(usersMutex);
    const Lent<DaqDioModule> module = control.dio();
    Users& users = usersOf[sourceOf(control, event)];
    users.reserve(users.size() + 1); // what is started must be found again
    const ErrorCode result =
        module->DiSnapStart(event, 0, uint32_t(control.m_ports.elements.size()), &snapshot);
    if (ZelFailed(result)) {
        return result;
    }
    if (std::ranges::count(users, module.get()) == 0) {
        forgetSignal(module, event);
    }
    users.push_back(module.get());
    return result;
}

ErrorCode stopSnapshots(DioCtrlBaseImpl& control, EventId event)
{
    const std::lock_guard lock(usersMutex);
    const Lent<DaqDioModule> module = control.dio();
    Users& users = usersOf[sourceOf(control, event)];
    const auto user = std::ranges::find(users, module.get());
    if (user == users.end()) { // another thread has let go of the device
        return Success;
    }
    users.erase(user);
    return users.empty() ? module->DiSnapStop(event) : Success;
}
