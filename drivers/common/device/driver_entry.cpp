// The factory that every plug-in exports.
#include "drivers/common/device/device_module.h"

ZEL_EXTERN_C ZEL_EXPORT ErrorCode ZelkDeviceObjectCreate(int32_t deviceNumber, AccessMode mode,
                                                         DaqDevModule** device)
{
    return DeviceModule::create(driverDevices, deviceNumber, mode, device);
}
