#include "xdev/xdev_factory.h"

#include <dlfcn.h>
#include <string.h>

#include <map>
#include <mutex>

#include "user/zelutil.h"
#include "xdev/legacy/orvello3_adaptor.h"

struct DriverLibrary {
    explicit DriverLibrary(const std::string& fileName)
        : handle(dlopen(fileName.c_str(), RTLD_LAZY))
        , create(find<decltype(create)>("ZelkDeviceObjectCreate"))
        , createOlder(find<OV3DeviceFactory>("Zelk3DeviceObjectCreate"))
    {
    }
    DriverLibrary(const DriverLibrary&) = delete;
    ~DriverLibrary()
    {
        if (handle) {
            dlclose(handle);
        }
    }

    // Null when there is no such function.
    template <class Function>
    Function find(const char* symbol) const
    {
        return handle ? reinterpret_cast<Function>(dlsym(handle, symbol)) : nullptr;
    }

    void* const handle; // null when there is no such library
    ErrorCode (*const create)(int32_t deviceNumber, AccessMode mode, DaqDevModule** device);
    const OV3DeviceFactory createOlder; // of a plug-in of the older interface
};

namespace {

constexpr uint32_t kLongestName = 260;
constexpr char kNameCharacters[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789_-";

// Threads may open and close devices until the process ends, so these are never destroyed.
std::mutex& driversMutex = *new std::mutex;
auto& drivers = *new std::map<std::string, std::shared_ptr<DriverLibrary>>; // by file name

ErrorCode loadDriver(const std::string& fileName, std::shared_ptr<DriverLibrary>& library)
{
    const std::lock_guard lock(driversMutex);
    const auto known = drivers.find(fileName);
    if (known != drivers.end()) {
        library = known->second;
        return Success;
    }
    auto loaded = std::make_shared<DriverLibrary>(fileName);
    if (!loaded->handle) {
        return ErrorDriverNotFound;
    }
    if (!loaded->create && !loaded->createOlder) {
        return ErrorDriverVerMismatch;
    }
    library = drivers[fileName] = std::move(loaded);
    return Success;
}

} // namespace

ErrorCode XDevFactory::GetDriverName(int32_t deviceNumber, std::string& fileName)
{
    char name[kLongestName] = {};
    uint32_t size = sizeof name;
    if (ErrorCode result = QueryDeviceFieldADB(deviceNumber, DFN_DRVNAME, &size, name)) {
        return result;
    }
    // A name with a slash would let the database load any file.
    if (name[strspn(name, kNameCharacters)] != '\0') {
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
    const ErrorCode result = library->create
                                 ? library->create(deviceNumber, mode, &opened)
                                 : OV3DeviceCreate(library->createOlder, deviceNumber, mode, &opened);
    if (ZelFailed(result)) {
        return result;
    }
    if (!opened) {
        return ErrorDeviceNotOpened;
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
    void* function = library->find<void*>(symbol);
    return function ? std::shared_ptr<void>(library, function) : nullptr;
}

void XDevFactory::UnloadIdleDriver()
{
    const std::lock_guard lock(driversMutex);
    std::erase_if(drivers, [](const auto& entry) { return entry.second.use_count() == 1; });
}
