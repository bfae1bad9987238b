// Binds a control to a fake device the way a program binds it to a real one. There must be a `sim::Kernel`,
// for the device table.
#ifndef SELECT_FAKE_H
#define SELECT_FAKE_H

#include "tests/support/fake_driver/fake_driver.h"
#include "tests/support/fake_module.h"
#include "user/wide_text.h"

inline ErrorCode selectFake(DaqCtrlBaseImpl* control, FakeDevice& device, int32_t moduleIndex = 0)
{
    static const PlugInExport<FakeFactory> factory("fakenative", "fakeFactory");
    *factory = [&device](int32_t number, AccessMode, void** made) {
        device.number = number;
        *made = static_cast<DaqDevModule*>(&device);
        return Success;
    };
    const std::string description = "Fake " + std::to_string(uintptr_t(&device));
    DeviceInformation selection = {-1, ModeWrite, moduleIndex, L""};
    wcscpy(selection.Description, toWide(description).c_str());
    const ErrorCode result = TDaqCtrlBase_setSelectedDevice(control, &selection);
    if (result != ErrorDeviceNotExist) {
        return result;
    }
    addDevice("fakenative", description.c_str());
    return TDaqCtrlBase_setSelectedDevice(control, &selection);
}

#endif
