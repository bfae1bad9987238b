#include "xdev/device_table.h"

FoundDevices findDevices(QueryType type, const char* key)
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
    return {result, std::move(devices)};
}

// The rows of `findDevices` have room for 64 bytes only.
ErrorCode readDescription(int32_t deviceNumber, std::wstring& description)
{
    uint32_t size = MAX_DEVICE_DESC_LEN; // counts the bytes of the stored text
    ErrorCode result = ErrorBufferTooSmall;
    while (result == ErrorBufferTooSmall) {
        description.assign(size, L'\0');
        result = QueryDeviceFieldDB(deviceNumber, DFN_DESC, &size, description.data());
    }
    description.resize(wcsnlen(description.c_str(), MAX_DEVICE_DESC_LEN - 1));
    const bool isEmpty = result == ErrorConfigDataLost;
    return isEmpty ? Success : result;
}
