// Stand-ins until the device manager and the device table's functions arrive. Being weak, they give way then;
// this file goes.
#include "xdev/xdev_enumerator.h"
#include "xdev/xdev_manager.h"

#define STAND_IN __attribute__((weak))

STAND_IN ErrorCode XDevManager::OpenDevice(int32_t, AccessMode, DaqDevModule*& device)
{
    device = nullptr;
    return ErrorDriverNotFound;
}

STAND_IN ErrorCode XDevManager::OpenDevice(const wchar_t*, AccessMode, DaqDevModule*& device)
{
    device = nullptr;
    return ErrorDriverNotFound;
}

STAND_IN ErrorCode XDevManager::CloseDevice(void*)
{
    return ErrorHandleNotValid;
}

STAND_IN std::vector<DeviceTreeNode> XDevEnumerator::EnumerateDevice()
{
    return {};
}

STAND_IN std::vector<DeviceTreeNode> XDevEnumerator::EnumerateDevice(ModuleType,
                                                                     const std::function<bool(DaqModule&)>&)
{
    return {};
}

extern "C" {
STAND_IN ErrorCode UpdateDeviceFieldDB(int32_t, const char*, const wchar_t*)
{
    return ErrorConfigDataLost;
}

STAND_IN ErrorCode UpdateDeviceFieldI32DB(int32_t, const char*, int32_t)
{
    return ErrorConfigDataLost;
}

STAND_IN ErrorCode QueryDeviceFieldI32DB(int32_t, const char*, int32_t*)
{
    return ErrorDeviceNotExist;
}
}
