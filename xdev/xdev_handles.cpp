#include "xdev/xdev_handles.h"

#include <map>
#include <mutex>
#include <shared_mutex>

namespace {

// Threads may open and close devices until the process ends, so it is never destroyed.
struct Handles {
    std::shared_mutex mutex;
    std::map<const void*, const DaqDevModule*> devices; // of each device or module, by address
};

Handles& handles = *new Handles;

} // namespace

void XDevHandles::Add(DaqDevModule& device, DaqModule& module)
{
    const std::lock_guard lock(handles.mutex);
    handles.devices[&module] = &device;
}

void XDevHandles::Remove(const DaqDevModule& device)
{
    const std::lock_guard lock(handles.mutex);
    std::erase_if(handles.devices, [&](const auto& entry) { return entry.second == &device; });
}

DaqModule& XDevHandles::Require(void* handle)
{
    const std::shared_lock lock(handles.mutex);
    if (!handles.devices.contains(handle)) {
        throw RefusedArgument{ErrorHandleNotValid};
    }
    return *static_cast<DaqModule*>(handle);
}
