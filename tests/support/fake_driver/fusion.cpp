// Fuses whatever it is told to, and counts the children of the only fused device.
#include <string.h>

#include "tests/support/fake_driver/fake_driver.h"

#define EXPORTED ZEL_EXTERN_C ZEL_EXPORT

EXPORTED FakeFusion fakeFusion;
FakeFusion fakeFusion;

EXPORTED ErrorCode ZelkDeviceFusionableCheck(int32_t, int32_t, const int32_t*)
{
    return fakeFusion.checked;
}

EXPORTED ErrorCode ZelkFusionDeviceInfoGet(DEVICE_HWINFO_EX* info)
{
    info->ProductId = 2131;
    info->DriverSpec = DRVSPEC_OV4;
    strcpy(info->DriverName, "zelkoda");
    strcpy(info->DeviceName, "KODA-Fused");
    return Success;
}

EXPORTED ErrorCode ZelkDeviceFuse(int32_t, int32_t count, const int32_t*)
{
    fakeFusion.children += fakeFusion.fused ? 0 : count;
    return fakeFusion.fused;
}

EXPORTED ErrorCode ZelkDeviceDefuse(int32_t, int32_t count, const int32_t*, int32_t* remaining)
{
    *remaining = fakeFusion.children -= count;
    return Success;
}

EXPORTED ErrorCode ZelkFusionDeviceChildrenGet(int32_t, int32_t* count, int32_t*)
{
    *count = fakeFusion.children;
    return Success;
}
