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
    return {devices, countOf(std::max(0, count), devices)};
}

} // namespace

EXPORTED ErrorCode ZelkDeviceObjectCreate(int32_t deviceNumber, AccessMode mode, DaqDevModule** device)
{
    if (device && isFusedDevice(deviceNumber)) {
        return guarded([&] { return fused_dev_create(deviceNumber, mode, *device); });
    }
    return DeviceModule::create(driverDevices, deviceNumber, mode, device);
}

EXPORTED ErrorCode ZelkDeviceFusionableCheck(int32_t fusedDevice, int32_t count, const int32_t* devices)
{
    return guarded([&] { return device_fusionable_check(fusedDevice, listOf(count, devices)); });
}

EXPORTED ErrorCode ZelkFusionDeviceInfoGet(DEVICE_HWINFO* record)
{
    return guarded([&] { return fused_device_info_get(required(record)); });
}

EXPORTED ErrorCode ZelkDeviceFuse(int32_t fusedDevice, int32_t count, const int32_t* devices)
{
    return guarded([&] { return device_fuse(fusedDevice, listOf(count, devices)); });
}

EXPORTED ErrorCode ZelkDeviceDefuse(int32_t fusedDevice, int32_t count, const int32_t* devices,
                                    int32_t* remaining)
{
    return guarded([&] { return device_defuse(fusedDevice, listOf(count, devices), remaining); });
}

EXPORTED ErrorCode ZelkFusionDeviceChildrenGet(int32_t fusedDevice, int32_t* count, int32_t* devices)
{
    return guarded([&] { return fusion_device_children_get(fusedDevice, count, devices); });
}
