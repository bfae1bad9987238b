#include "xdev/xdev_manager.h"

#include <algorithm>
#include <condition_variable>
#include <map>
#include <mutex>
#include <set>

#include "xdev/device_table.h"
#include "xdev/xdev_factory.h"
#include "xdev/xdev_handles.h"

namespace {

struct SharedDevice {
    XDevFactory::Device device; // empty while it closes
    int references[2] = {};     // by holder
};

// What a device is shared by: its number, and whether it is open for writing.
using Key = std::pair<int32_t, bool>;

// Threads may open and close devices until the process ends, so it is never destroyed.
struct OpenDevices {
    std::mutex mutex;
    std::map<Key, SharedDevice> devices;
    std::condition_variable closed;
    std::set<void*> known; // the addresses of these, and of those that are gone
};

OpenDevices& opened = *new OpenDevices;

} // namespace

ErrorCode XDevManager::OpenDevice(int32_t deviceNumber, AccessMode mode, DaqDevModule*& device, Holder holder)
{
    device = nullptr;
    const Key key(deviceNumber, mode != ModeRead);
    std::unique_lock lock(opened.mutex);
    auto entry = opened.devices.end();
    opened.closed.wait(lock, [&] {
        entry = opened.devices.find(key);
        return entry == opened.devices.end() || entry->second.device;
    });
    if (entry == opened.devices.end()) {
        // All that needs memory is done before the device can be found.
        std::map<Key, SharedDevice> fresh;
        XDevFactory::Device& made = fresh[key].device;
        if (ErrorCode result = XDevFactory::OpenDevice(deviceNumber, mode, made)) {
            return result;
        }
        opened.known.insert(made.get());
        XDevHandles::Add(*made, *made);
        entry = opened.devices.insert(fresh.extract(key)).position;
    }
    entry->second.references[holder]++;
    device = entry->second.device.get();
    return Success;
}

ErrorCode XDevManager::OpenDevice(const wchar_t* description, int32_t deviceNumber, AccessMode mode,
                                  DaqDevModule*& device)
{
    device = nullptr;
    if (!description || !*description) {
        return deviceNumber < 0 ? ErrorDeviceNotExist : OpenDevice(deviceNumber, mode, device);
    }
    FoundDevices found = findDevices();
    std::ranges::stable_partition(found.rows,
                                  [&](const auto& row) { return row.DeviceNumber == deviceNumber; });
    ErrorCode result = found.result ? found.result : ErrorDeviceNotExist;
    for (const DEVICE_RECORD_EX& row : found.rows) {
        std::wstring stored;
        const ErrorCode failure = row.Active ? readDescription(row.DeviceNumber, stored) : Success;
        if (failure || stored == description) {
            result = failure ? failure : OpenDevice(row.DeviceNumber, mode, device);
            if (result == Success || row.DeviceNumber == deviceNumber) { // no other of that name will do
                break;
            }
        }
    }
    return result;
}

ErrorCode XDevManager::CloseDevice(void* device, Holder holder)
{
    std::unique_lock lock(opened.mutex);
    const auto entry = std::ranges::find_if(
        opened.devices, [&](const auto& each) { return device && each.second.device.get() == device; });
    if (entry == opened.devices.end()) {
        return opened.known.contains(device) ? Success : ErrorHandleNotValid;
    }
    int(&references)[2] = entry->second.references;
    references[holder] = std::max(0, references[holder] - 1);
    if (references[Library] + references[Program] == 0) {
        // Closing can take long, as during a download. Only who opens the same device again has to wait.
        XDevFactory::Device last = std::move(entry->second.device);
        lock.unlock();
        XDevHandles::Remove(*last);
        last.reset();
        lock.lock();
        opened.devices.erase(entry);
        opened.closed.notify_all();
    }
    return Success;
}

// The writers' first, since it gives a device that is back its settings.
void XDevManager::TellPlug(int32_t deviceNumber, bool removed)
{
    const std::lock_guard lock(opened.mutex);
    for (const bool writes : {true, false}) {
        const auto entry = opened.devices.find({deviceNumber, writes});
        if (entry != opened.devices.end() && entry->second.device) {
            entry->second.device->OnDeviceStateChanged(removed);
        }
    }
}
