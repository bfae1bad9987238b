#include "xdev/fusion.h"

#include "user/guarded.h"
#include "xdev/xdev_factory.h"

namespace {

constexpr char kDriver[] = "libzelkoda.so";
constexpr char kDevicePath[] = "FusionDevice";

// The plug-in's functions.
constexpr char kCheck[] = "ZelkDeviceFusionableCheck";
constexpr char kFuse[] = "ZelkDeviceFuse";
constexpr char kDefuse[] = "ZelkDeviceDefuse";
constexpr char kGetChildren[] = "ZelkFusionDeviceChildrenGet";
constexpr char kGetInfo[] = "ZelkFusionDeviceInfoGet";

using OnDevices = ErrorCode(int32_t fusedDevice, int32_t count, const int32_t* devices);

template <class... Arguments>
ErrorCode callDriver(const char* function, int32_t fusedDevice, Arguments... arguments)
{
    std::string driver;
    if (ErrorCode result = XDevFactory::GetDriverName(fusedDevice, driver)) {
        return result;
    }
    const auto found = XDevFactory::GetDriverFunc<ErrorCode(int32_t, Arguments...)>(driver, function);
    return found ? (*found)(fusedDevice, arguments...) : ErrorFuncNotSpted;
}

} // namespace

ErrorCode FusionDevice::Create(uint32_t count, const int32_t* children, int32_t& fusedDevice)
{
    fusedDevice = -1;
    if (count == 0) {
        return ErrorBufferTooSmall;
    }
    int32_t product = 0;
    if (ErrorCode result = QueryDeviceFieldI32DB(required(children), DFN_PRODID, &product)) {
        return result;
    }
    int32_t fusedProduct = 0; // the first one that the product supports
    uint32_t size = sizeof fusedProduct;
    PropReadValueDB(uint32_t(product), DaqDevice, CFG_DeviceSupportedFusionTypes, &size, &fusedProduct);
    if (fusedProduct != ProductKODAFused) {
        return ErrorDeviceUnrecognized;
    }
    const auto check = XDevFactory::GetDriverFunc<OnDevices>(kDriver, kCheck);
    const auto fuse = XDevFactory::GetDriverFunc<OnDevices>(kDriver, kFuse);
    const auto getInfo = XDevFactory::GetDriverFunc<ErrorCode(DEVICE_HWINFO_EX*)>(kDriver, kGetInfo);
    if (!check || !fuse || !getInfo) {
        return ErrorFuncNotSpted;
    }
    if (ErrorCode result = (*check)(-1, int32_t(count), children)) {
        return result;
    }
    DEVICE_HWINFO_EX identity = {};
    (*getInfo)(&identity);
    int32_t number = -1;
    if (ErrorCode result = AllocDeviceNumberDB(identity, kDevicePath, &number)) {
        return result;
    }
    if (ErrorCode result = (*fuse)(number, int32_t(count), children)) {
        FreeDeviceNumberDB(number);
        return result;
    }
    fusedDevice = number;
    return Success;
}

ErrorCode FusionDevice::AddChildren(int32_t fusedDevice, uint32_t count, const int32_t* children)
{
    return callDriver(kFuse, fusedDevice, int32_t(count), &required(children));
}

ErrorCode FusionDevice::DeleteChildren(int32_t fusedDevice, uint32_t count, const int32_t* children)
{
    int32_t remaining = -1;
    const ErrorCode result =
        callDriver(kDefuse, fusedDevice, int32_t(count), &required(children), &remaining);
    return remaining == 0 ? FreeDeviceNumberDB(fusedDevice) : result;
}

ErrorCode FusionDevice::GetChildren(int32_t fusedDevice, int32_t* count, int32_t* children)
{
    if (!count || (!children && *count > 0)) {
        return ErrorBufferIsNull;
    }
    return callDriver(kGetChildren, fusedDevice, count, children);
}

ErrorCode FusionDevice::FusionableCheck(int32_t fusedDevice, uint32_t count, const int32_t* devices)
{
    return callDriver(kCheck, fusedDevice, int32_t(count), &required(devices));
}

ErrorCode FusionDevice::IsFusionDevice(int32_t deviceNumber)
{
    int32_t product = 0;
    const ErrorCode result = QueryDeviceFieldI32DB(deviceNumber, DFN_PRODID, &product);
    return result != Success || product == ProductKODAFused ? result : ErrorDeviceNotFusionable;
}
