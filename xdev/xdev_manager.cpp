#include "xdev/xdev_manager.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <set>

#include "xdev/device_table.h"
#include "xdev/xdev_factory.h"
#include "xdev/xdev_handles.h"

namespace {

struct SharedDevice {
    XDevFactory::Device device;
    int users = 0;
};

// What a device is shared by: its number, and whether it is open for writing.
using Key = std::pair<int32_t, bool>;

// Threads may open and close devices until the process ends, so it is never destroyed.
struct OpenDevices {
    std::mutex mutex;
    std::map<Key, SharedDevice> devices;
    std::set<void*> closed; // addresses of devices that are gone
};

OpenDevices& open = *new OpenDevices;

} // namespace

ErrorCode XDevManager::OpenDevice(int32_t deviceNumber, AccessMode mode, DaqDevModule*& device)
{
    device = nullptr;
    const Key key(deviceNumber, mode != ModeRead);
    const std::lock_guard lock(open.mutex);
    auto entry = open.devices.find(key);
    if (entry == open.devices.end()) {
        SharedDevice opened;
        if (ErrorCode result = XDevFactory::OpenDevice(deviceNumber, mode, opened.device)) {
            return result;
        }
        open.closed.erase(opened.device.get());
        XDevHandles::Add(*opened.device, *opened.device);
        entry = open.devices.emplace(key, std::move(opened)).first;
    }
    entry->second.users++;
    device = entry->second.device.get();
    return Success;
}

ErrorCode XDevManager::OpenDevice(const wchar_t* description, AccessMode mode, DaqDevModule*& device)
{
    device = nullptr;
    if (!description || !*description) {
        return ErrorBufferIsNull;
    }
    ErrorCode result = ErrorDeviceNotExist;
    for (const DEVICE_RECORD_EX& row : findDevices()) {
        if (row.Active && descriptionOf(row.DeviceNumber) == description) {
            result = OpenDevice(row.DeviceNumber, mode, device);
            if (result == Success) {
                break;
            }
        }
    }
    return result;
}

ErrorCode XDevManager::CloseDevice(void* device)
{
    const std::lock_guard lock(open.mutex);
    const auto entry = std::ranges::find_if(
        open.devices, [&](const auto& each) { return each.second.device.get() == device; });
    if (entry == open.devices.end()) {
        return open.closed.contains(device) ? Success : ErrorHandleNotValid;
    }
    if (--entry->second.users == 0) {
        XDevHandles::Remove(*entry->second.device);
        open.devices.erase(entry);
        open.closed.insert(device);
    }
    return Success;
}
