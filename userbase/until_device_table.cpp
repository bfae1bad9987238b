// Stands in for the device table's functions until they arrive, whose definitions then take the place of
// these.
#include <sqlite3.h>
#include <stdio.h>

#include "user/platform.h"
#include "user/zelutil.h"

extern "C" __attribute__((weak)) ErrorCode CloseOrvelloConfigDB()
{
    return Success;
}

extern "C" __attribute__((weak)) ErrorCode QueryDeviceFieldADB(int32_t deviceNumber, const char* field,
                                                               uint32_t* size, char* text)
{
    sqlite3* database = nullptr;
    sqlite3_stmt* statement = nullptr;
    char* query = sqlite3_mprintf("SELECT \"%w\" FROM device_map WHERE DeviceNumber=%d", field, deviceNumber);
    sqlite3_open_v2(zelPlatform.configDatabase, &database, SQLITE_OPEN_READONLY, nullptr);
    sqlite3_prepare_v2(database, query, -1, &statement, nullptr);
    const bool found = statement && sqlite3_step(statement) == SQLITE_ROW;
    if (found) {
        snprintf(text, *size, "%s", reinterpret_cast<const char*>(sqlite3_column_text(statement, 0)));
    }
    sqlite3_finalize(statement);
    sqlite3_close(database);
    sqlite3_free(query);
    return found ? Success : ErrorDeviceNotExist;
}

extern "C" __attribute__((weak)) void DeviceUpdateDescription(uint32_t, const wchar_t* source,
                                                              wchar_t* target)
{
    wcscpy(target, source);
}

extern "C" __attribute__((weak)) ErrorCode PropIdToAttrI32DB(uint32_t, const char*, uint32_t*)
{
    return ErrorConfigDataLost;
}
