#include "xdev/device_table.h"

std::vector<DEVICE_RECORD_EX> findDevices(QueryType type, const char* key)
{
    std::vector<DEVICE_RECORD_EX> devices(8);
    uint32_t count = 0;
    ErrorCode result = ErrorBufferTooSmall;
    while (result == ErrorBufferTooSmall) {
        devices.resize(devices.size() * 2);
        count = uint32_t(devices.size());
        result = QueryDeviceInfoADBEx(type, key, &count, devices.data());
    }
    devices.resize(ZelFailed(result) ? 0 : count);
    // Older versions left rows without a number, which would stand for all devices in an update.
    std::erase_if(devices, [](const DEVICE_RECORD& device) { return device.DeviceNumber < 0; });
    return devices;
}

std::wstring descriptionOf(int32_t deviceNumber)
{
    // Capacities count the bytes of the stored text.
    wchar_t text[4 * MAX_DEVICE_DESC_LEN] = {};
    uint32_t size = sizeof text;
    DeviceGetDescription(deviceNumber, &size, text);
    return std::wstring(text).substr(0, MAX_DEVICE_DESC_LEN - 1);
}
