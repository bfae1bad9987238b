// What the plug-in exports: a factory that knows the fused device too, and the functions of fusion.
#include "drivers/common/device/device_module.h"
#include "drivers/zelkoda/fused/fused_device.h"
#include "drivers/zelkoda/fused/fusion.h"
#include "user/guarded.h"

#define EXPORTED ZEL_EXTERN_C ZEL_EXPORT

using namespace KodaFused;

namespace {

Devices listOf(int32_t count, const int32_t* devices)
{
    return {devices, countOf(count, devices)};
}

} // namespace

EXPORTED ErrorCode ZelkDeviceObjectCreate(int32_t deviceNumber, AccessMode mode, DaqDevModule** device)
{
    if (device && isFusedDevice(deviceNumber)) {
        return guarded([&] { return openFusedDevice(deviceNumber, mode, *device); });
    }
    return DeviceModule::create(driverDevices, deviceNumber, mode, device);
}

EXPORTED ErrorCode ZelkDeviceFusionableCheck(int32_t fusedDevice, int32_t count, const int32_t* devices)
{
    return guarded([&] { return checkFusable(fusedDevice, listOf(count, devices)); });
}

EXPORTED ErrorCode ZelkFusionDeviceInfoGet(DEVICE_HWINFO* record)
{
    return guarded([&] { return identifyNewDevice(required(record)); });
}

EXPORTED ErrorCode ZelkDeviceFuse(int32_t fusedDevice, int32_t count, const int32_t* devices)
{
    return guarded([&] { return fuse(fusedDevice, listOf(count, devices)); });
}

EXPORTED ErrorCode ZelkDeviceDefuse(int32_t fusedDevice, int32_t count, const int32_t* devices,
                                    int32_t* remaining)
{
    return guarded([&] { return defuse(fusedDevice, listOf(count, devices), remaining); });
}

EXPORTED ErrorCode ZelkFusionDeviceChildrenGet(int32_t fusedDevice, int32_t* count, int32_t* devices)
{
    return guarded([&] { return listChildren(fusedDevice, count, devices); });
}
