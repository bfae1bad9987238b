// The rows of the device table, for those who walk it.
#ifndef DEVICE_TABLE_H
#define DEVICE_TABLE_H

#include <string>
#include <vector>

#include "user/zelutil.h"

struct FoundDevices {
    ErrorCode result;
    std::vector<DEVICE_RECORD_EX> rows; // none after a failure
};

// In the table's order, devices that are absent included.
FoundDevices findDevices(QueryType type = QueryAll, const char* key = "");

// What programs know a device by: at most 63 characters, empty when it has none, and after a failure.
ErrorCode readDescription(int32_t deviceNumber, std::wstring& description);

#endif
