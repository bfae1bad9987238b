#include "xdev/xdev_handles.h"

#include <map>
#include <mutex>
#include <shared_mutex>

namespace {

struct Handle {
    const DaqDevModule* device = nullptr;
    ModuleSlot slot;
    ModuleBuffer buffers[ModuleBuffer::Count];
};

// Threads may open and close devices until the process ends, so these are never destroyed.
std::shared_mutex& handlesMutex = *new std::shared_mutex;
auto& handles = *new std::map<const void*, Handle>; // by address

// Null when all are empty.
ModuleSlot* findFilledSlot(const DaqDevModule& device)
{
    const std::shared_lock lock(handlesMutex);
    for (auto& [address, handle] : handles) {
        if (handle.device == &device && handle.slot.isFilled()) {
            return &handle.slot;
        }
    }
    return nullptr;
}

// The two calls that may wait for a trigger are those that run analog inputs or outputs once.
void stopRun(DaqModule& module)
{
    if (module.getMode() == ModeRead) {
        return;
    }
    if (module.getType() == DaqAi) {
        static_cast<DaqAiModule&>(module).BfdAiStop();
    } else if (module.getType() == DaqAo) {
        static_cast<DaqAoModule&>(module).BfdAoStop(StopAtOnce);
    }
}

} // namespace

void XDevHandles::Add(DaqDevModule& device, DaqModule& module)
{
    const std::lock_guard lock(handlesMutex);
    Handle& handle = handles[&module];
    handle.device = &device;
    handle.slot.fill(module);
}

void XDevHandles::Remove(const DaqDevModule& device)
{
    // One by one and without the lock, since a call that is left may want it, and may add a handle.
    while (ModuleSlot* const slot = findFilledSlot(device)) {
        DaqModule& module = *slot->empty();
        slot->awaitReturn([&] { stopRun(module); });
    }
    const std::lock_guard lock(handlesMutex);
    std::erase_if(handles, [&](const auto& entry) { return entry.second.device == &device; });
}

ModuleBuffer& XDevHandles::BufferOf(const DaqModule& module, ModuleBuffer::Which which)
{
    const std::shared_lock lock(handlesMutex);
    const auto handle = handles.find(&module);
    if (handle == handles.end()) {
        throw RefusedArgument{ErrorHandleNotValid};
    }
    return handle->second.buffers[which];
}

std::vector<ModuleBuffer*> XDevHandles::BuffersOf(const DaqDevModule& device)
{
    const std::shared_lock lock(handlesMutex);
    std::vector<ModuleBuffer*> buffers;
    for (auto& [address, handle] : handles) {
        if (handle.device == &device) {
            for (ModuleBuffer& buffer : handle.buffers) {
                buffers.push_back(&buffer);
            }
        }
    }
    return buffers;
}

Lent<DaqModule> XDevHandles::Require(void* handle, ModuleType type)
{
    const std::shared_lock lock(handlesMutex);
    const auto entry = handles.find(handle);
    if (entry != handles.end()) {
        Lent<DaqModule> module = entry->second.slot.lend<DaqModule>();
        if (module.get() && (type == DaqAny || type == module->getType())) {
            return module;
        }
    }
    throw RefusedArgument{ErrorHandleNotValid};
}
