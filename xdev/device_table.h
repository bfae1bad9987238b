// The rows of the device table, for those who walk it.
#ifndef DEVICE_TABLE_H
#define DEVICE_TABLE_H

#include <string>
#include <vector>

#include "user/zelutil.h"

// In the table's order, devices that are absent included.
std::vector<DEVICE_RECORD_EX> findDevices(QueryType type = QueryAll, const char* key = "");

// What programs know a device by: at most 63 characters, empty when there is none.
std::wstring descriptionOf(int32_t deviceNumber);

#endif
