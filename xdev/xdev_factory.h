// Loads driver plug-ins and makes device objects with them.
#ifndef XDEV_FACTORY_H
#define XDEV_FACTORY_H

#include <memory>
#include <string>

#include "user/daq_module.h"

struct DriverLibrary;

// A plug-in stays loaded while a device object or a function of it is held; when none is left, until the
// next `UnloadIdleDriver`.
class XDevFactory {
public:
    // Closes the device before it lets go of the plug-in.
    struct DeviceCloser {
        std::shared_ptr<DriverLibrary> library;

        void operator()(DaqDevModule* device) const { device->Close(); }
    };
    using Device = std::unique_ptr<DaqDevModule, DeviceCloser>;

    // Opens a device object of the caller's own. On failure `device` is empty.
    static ErrorCode OpenDevice(int32_t deviceNumber, AccessMode mode, Device& device);

    // The file name of the device's plug-in, without a folder.
    static ErrorCode GetDriverName(int32_t deviceNumber, std::string& fileName);

    // A named function of a plug-in; empty when the plug-in or the function is missing. `Function` is its
    // type, for example `ErrorCode(int32_t)`.
    template <class Function>
    static std::shared_ptr<Function> GetDriverFunc(const std::string& fileName, const char* symbol)
    {
        const std::shared_ptr<void> function = findSymbol(fileName, symbol);
        return {function, reinterpret_cast<Function*>(function.get())};
    }

    static void UnloadIdleDriver();

private:
    static std::shared_ptr<void> findSymbol(const std::string& fileName, const char* symbol);
};

#endif
