// Plug-ins whose devices a test makes:
//
//     sim::Kernel kernel;
//     FakeDevice device;
//     PlugInExport<FakeFactory> factory("fakenative", "fakeFactory");
//     *factory = [&](int32_t, AccessMode, void** made) {
//         *made = static_cast<DaqDevModule*>(&device);
//         return Success;
//     };
//     XDevManager::OpenDevice(addDevice("fakenative", "Fake"), ModeWrite, ...);
//
// "fakeolder" has the factory of the older interface, "fakeempty" none at all.
#ifndef FAKE_DRIVER_H
#define FAKE_DRIVER_H

#include <dlfcn.h>
#include <string.h>

#include <functional>
#include <stdexcept>
#include <string>

#include "user/zelutil.h"

using FakeFactory = std::function<ErrorCode(int32_t deviceNumber, AccessMode mode, void** device)>;

// What the functions of the plug-in "fakefusion" answer.
struct FakeFusion {
    ErrorCode checked = Success;
    ErrorCode fused = Success;
    int32_t children = 0;
};

// A variable of a plug-in, which stays loaded while the object lives.
template <class Variable>
class PlugInExport {
public:
    PlugInExport(const std::string& driver, const char* name)
        : m_library(dlopen(("lib" + driver + ".so").c_str(), RTLD_NOW))
        , m_variable(m_library ? static_cast<Variable*>(dlsym(m_library, name)) : nullptr)
    {
        if (!m_variable) {
            throw std::runtime_error(dlerror());
        }
    }
    PlugInExport(const PlugInExport&) = delete;
    ~PlugInExport() { dlclose(m_library); }

    Variable& operator*() const { return *m_variable; }
    Variable* operator->() const { return m_variable; }

private:
    void* const m_library;
    Variable* const m_variable;
};

// Gives a device its row in the device table; returns its number.
inline int32_t addDevice(const char* driver, const char* description, uint32_t productId = 0)
{
    DEVICE_HWINFO_EX hardware = {};
    hardware.ProductId = productId;
    hardware.DriverSpec = DRVSPEC_OV4;
    strcpy(hardware.DriverName, driver);
    int32_t number = -1;
    AllocDeviceNumberDB(hardware, "/dev/fake", &number);
    UpdateDeviceFieldADB(number, DFN_DESC, description);
    return number;
}

#endif
