#include "xdev/xdev_handles.h"

#include <map>
#include <mutex>
#include <shared_mutex>

namespace {

struct Handle {
    const DaqDevModule* device = nullptr;
    ModuleBuffer buffers[ModuleBuffer::Count];
};

// Threads may open and close devices until the process ends, so it is never destroyed.
struct Handles {
    std::shared_mutex mutex;
    std::map<const void*, Handle> byAddress;
};

Handles& handles = *new Handles;

} // namespace

void XDevHandles::Add(DaqDevModule& device, DaqModule& module)
{
    const std::lock_guard lock(handles.mutex);
    handles.byAddress[&module].device = &device;
}

void XDevHandles::Remove(const DaqDevModule& device)
{
    const std::lock_guard lock(handles.mutex);
    std::erase_if(handles.byAddress, [&](const auto& entry) { return entry.second.device == &device; });
}

ModuleBuffer& XDevHandles::BufferOf(const DaqModule& module, ModuleBuffer::Which which)
{
    const std::shared_lock lock(handles.mutex);
    const auto handle = handles.byAddress.find(&module);
    if (handle == handles.byAddress.end()) {
        throw RefusedArgument{ErrorHandleNotValid};
    }
    return handle->second.buffers[which];
}

std::vector<ModuleBuffer*> XDevHandles::BuffersOf(const DaqDevModule& device)
{
    const std::shared_lock lock(handles.mutex);
    std::vector<ModuleBuffer*> buffers;
    for (auto& [address, handle] : handles.byAddress) {
        if (handle.device == &device) {
            for (ModuleBuffer& buffer : handle.buffers) {
                buffers.push_back(&buffer);
            }
        }
    }
    return buffers;
}

DaqModule& XDevHandles::Require(void* handle)
{
    const std::shared_lock lock(handles.mutex);
    if (!handles.byAddress.contains(handle)) {
        throw RefusedArgument{ErrorHandleNotValid};
    }
    return *static_cast<DaqModule*>(handle);
}
