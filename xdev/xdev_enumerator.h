// Lists of the installed devices.
#ifndef XDEV_ENUMERATOR_H
#define XDEV_ENUMERATOR_H

#include <functional>
#include <vector>

#include "user/daq_module.h"

class XDevEnumerator {
public:
    using ModuleTest = std::function<bool(DaqModule&)>;

    // The row at place `index` of the device table, devices that are absent included. Past the last row
    // `deviceNumber` is -1 and the answer `ErrorDeviceNotExist`. `description` has room for
    // `MAX_DEVICE_DESC_LEN` characters, or is null.
    static ErrorCode EnumDeviceInfo(int32_t index, int32_t& deviceNumber, wchar_t* description);

    // The devices that are present and open for reading, in the table's order.
    static std::vector<DeviceTreeNode> EnumerateDevice();
    // The devices that have suitable modules of this type, with the indexes of the first eight.
    static std::vector<DeviceTreeNode> EnumerateDevice(ModuleType type, const ModuleTest& isSuitable);
};

#endif
