#include "xdev/xdev_factory.h"

#include <ctype.h>
#include <dlfcn.h>

#include <algorithm>
#include <map>
#include <mutex>

#include "user/zelutil.h"

using DeviceFactory = ErrorCode (*)(int32_t deviceNumber, AccessMode mode, DaqDevModule** device);

struct DriverLibrary {
    void* const handle;
    const DeviceFactory create;

    ~DriverLibrary() { dlclose(handle); }
};

namespace {

constexpr uint32_t kLongestName = 260;

// Threads may open and close devices until the process ends, so it is never destroyed.
struct Drivers {
    std::mutex mutex;
    std::map<std::string, std::shared_ptr<DriverLibrary>> loaded; // by file name
};

Drivers& drivers = *new Drivers;

ErrorCode loadDriver(const std::string& fileName, std::shared_ptr<DriverLibrary>& library)
{
    const std::lock_guard lock(drivers.mutex);
    const auto known = drivers.loaded.find(fileName);
    if (known != drivers.loaded.end()) {
        library = known->second;
        return Success;
    }
    void* handle = dlopen(fileName.c_str(), RTLD_LAZY);
    if (!handle) {
        return ErrorDriverNotFound;
    }
    const auto create = reinterpret_cast<DeviceFactory>(dlsym(handle, "ZelkDeviceObjectCreate"));
    if (!create) {
        dlclose(handle);
        return ErrorDriverVerMismatch;
    }
    library = std::make_shared<DriverLibrary>(handle, create);
    drivers.loaded[fileName] = library;
    return Success;
}

// A name with a slash would let the database load any file.
bool isPlainName(const std::string& name)
{
    return !name.empty() && std::ranges::all_of(name, [](unsigned char character) {
        return isalnum(character) || character == '_' || character == '-';
    });
}

} // namespace

ErrorCode XDevFactory::GetDriverName(int32_t deviceNumber, std::string& fileName)
{
    char name[kLongestName] = {};
    uint32_t size = sizeof name;
    if (ErrorCode result = QueryDeviceFieldADB(deviceNumber, DFN_DRVNAME, &size, name)) {
        return result;
    }
    if (!isPlainName(name)) {
        return ErrorDriverNotFound;
    }
    fileName = "lib" + std::string(name) + ".so";
    return Success;
}

ErrorCode XDevFactory::OpenDevice(int32_t deviceNumber, AccessMode mode, Device& device)
{
    device.reset();
    std::string fileName;
    std::shared_ptr<DriverLibrary> library;
    if (ErrorCode result = GetDriverName(deviceNumber, fileName)) {
        return result;
    }
    if (ErrorCode result = loadDriver(fileName, library)) {
        return result;
    }
    DaqDevModule* opened = nullptr;
    if (ErrorCode result = library->create(deviceNumber, mode, &opened)) {
        return result;
    }
    device = Device(opened, {std::move(library)});
    if (mode == ModeWriteWithReset) {
        device->Reset(1);
    }
    return Success;
}

std::shared_ptr<void> XDevFactory::findSymbol(const std::string& fileName, const char* symbol)
{
    std::shared_ptr<DriverLibrary> library;
    if (loadDriver(fileName, library) != Success) {
        return nullptr;
    }
    void* function = dlsym(library->handle, symbol);
    return function ? std::shared_ptr<void>(library, function) : nullptr;
}

void XDevFactory::UnloadIdleDriver()
{
    const std::lock_guard lock(drivers.mutex);
    std::erase_if(drivers.loaded, [](const auto& entry) { return entry.second.use_count() == 1; });
}
