// The device table of the configuration database: one row for each device that the machine has or had.
#include <string.h>

#include "user/first_description.h"
#include "user/wide_text.h"
#include "user/zelutil.h"
#include "userbase/look_up.h"

namespace {

// The beginning of a text, without half a character at its end.
std::string_view leading(std::string_view text, size_t bytes)
{
    if (text.size() <= bytes) {
        return text;
    }
    while (bytes > 0 && (text[bytes] & 0xC0) == 0x80) {
        bytes--;
    }
    return text.substr(0, bytes);
}

template <size_t width>
void fillField(char (&field)[width], const std::string& text)
{
    memset(field, 0, width);
    const std::string_view fitting = leading(text, width);
    memcpy(field, fitting.data(), fitting.size());
}

void fillRecord(const Statement& row, DEVICE_RECORD& record)
{
    record.DeviceNumber = row.number(DFI_DEVNUM);
    record.ProductID = row.number(DFI_PRODID);
    record.Active = row.number(DFI_ACTIVE);
    record.DriverSPEC = row.number(DFI_DRVSPEC);
    fillField(record.DriverName, row.text(DFI_DRVNAME));
    fillField(record.Description, row.text(DFI_DESC));
    fillField(record.DevicePath, row.text(DFI_DEVPATH));
}

void fillRecord(const Statement& row, DEVICE_RECORD_EX& record)
{
    fillRecord(row, static_cast<DEVICE_RECORD&>(record));
    record.BoardID = row.number(DFI_BOARDID);
    record.BusSlot = row.number(DFI_BUSSLOT);
}

template <class Record>
ErrorCode queryDevices(QueryType type, const char* key, uint32_t* count, Record* records)
{
    constexpr const char* kConditions[] = {
        "TRUE",
        "DeviceNumber = ?1",
        "ifnull(Description, '') = ?1 COLLATE NOCASE",
        "ifnull(DevicePath, '') = ?1 COLLATE NOCASE",
    };
    if (!count || !records) {
        return ErrorBufferIsNull;
    }
    const uint32_t capacity = std::exchange(*count, 0);
    if (type < QueryAll || type > QueryByPath) {
        return ErrorParamNotSpted;
    }
    const std::string sql = std::string("SELECT * FROM device_map WHERE ") + kConditions[type];
    Statement row = type == QueryAll ? Statement(sql) : Statement(sql, key);
    while (row.next()) {
        if (*count == capacity) {
            return ErrorBufferTooSmall;
        }
        fillRecord(row, records[(*count)++]);
    }
    if (type == QueryByNumber && *count == 0) {
        return ErrorDeviceNotExist;
    }
    return row.finish(Success);
}

// The lowest one; none when all are taken. A statement takes it in one step, before another process can.
constexpr char kFreeNumber[] = R"((
    SELECT number FROM (SELECT 0 AS number UNION SELECT DeviceNumber + 1 FROM device_map)
    WHERE number BETWEEN 0 AND 4095 AND number NOT IN (SELECT DeviceNumber FROM device_map)
    ORDER BY number LIMIT 1))";

ErrorCode addDevice(const DEVICE_HWINFO_EX& device, const char* path, const std::string& description,
                    int32_t* deviceNumber)
{
    required(deviceNumber) = -1;
    Statement insert(std::string(R"(
        INSERT INTO device_map(DeviceNumber, ProductID, BoardID, BusSlot, Active, TerminalBoard, DriverSPEC,
                               DriverName, DevicePath, Description)
        SELECT number, ?1, ?2, ?3, 1, 0, ?4, ?5, ?6, ?7 FROM )") +
                         kFreeNumber + " RETURNING DeviceNumber",
                     device.ProductId, device.BoardId, device.BusSlot, device.DriverSpec,
                     std::string(fieldText(device.DriverName)), path,
                     std::string(leading(description, MAX_DEVICE_DESC_LEN - 1)));
    const int32_t taken = insert.next() ? insert.number(0) : -1;
    if (ErrorCode result = insert.finish()) {
        return result;
    }
    *deviceNumber = taken;
    return taken < 0 ? ErrorDriverCountExceedLimit : Success;
}

// A card has the number of its node. A fused device or a remote module that has taken it moves to a free one,
// or stays, with an error, when there is none.
ErrorCode makeWay(const DEVICE_HWINFO_EX& card, const char* path)
{
    const uint32_t number = card.DeviceNumber;
    Statement move(
        std::string("UPDATE device_map SET DeviceNumber = ") + kFreeNumber +
            " WHERE DeviceNumber = ?1 AND ProductID != ?2 AND DevicePath != ?3 RETURNING DeviceNumber",
        number, card.ProductId, path);
    if (move.next()) { // the modules of a fused device name it
        Statement("UPDATE device_map SET FusionID = ?1 WHERE FusionID = ?2", move.number(0), number).finish();
    }
    return move.finish();
}

Statement deviceRow(int32_t deviceNumber)
{
    return Statement("SELECT * FROM device_map WHERE DeviceNumber = ?1", deviceNumber);
}

} // namespace

ErrorCode CloseOrvelloConfigDB()
{
    SQLiteWrapper::instance().close();
    return Success;
}

ErrorCode EnumDeviceInfoDB(int32_t* index, int32_t* active, int32_t* deviceNumber, char* description)
{
    return guarded([&] {
        if (!index || !active || !deviceNumber) {
            return ErrorBufferIsNull;
        }
        *active = 0;
        *deviceNumber = -1;
        if (description) {
            *description = '\0';
        }
        Statement row("SELECT * FROM device_map");
        while (*index >= 0 && row.next()) {
            if (*index > 0) {
                --*index;
                continue;
            }
            *active = row.number(DFI_ACTIVE);
            *deviceNumber = row.number(DFI_DEVNUM);
            if (description) {
                copyText(std::string(leading(row.text(DFI_DESC), MAX_DEVICE_DESC_LEN - 1)), description);
            }
            break;
        }
        return *deviceNumber == -1 ? ErrorDeviceNotExist : Success;
    });
}

ErrorCode QueryDeviceInfoADB(QueryType type, const char* key, uint32_t* count, DEVICE_RECORD* records)
{
    return guarded([&] { return queryDevices(type, key, count, records); });
}

ErrorCode QueryDeviceInfoADBEx(QueryType type, const char* key, uint32_t* count, DEVICE_RECORD_EX* records)
{
    return guarded([&] { return queryDevices(type, key, count, records); });
}

ErrorCode QueryDeviceInfoDB(QueryType type, const wchar_t* key, uint32_t* count, DEVICE_RECORD* records)
{
    return guarded([&] { return queryDevices(type, toUtf8(key ? key : L"").c_str(), count, records); });
}

ErrorCode QueryDeviceInfoDBEx(QueryType type, const wchar_t* key, uint32_t* count, DEVICE_RECORD_EX* records)
{
    return guarded([&] { return queryDevices(type, toUtf8(key ? key : L"").c_str(), count, records); });
}

ErrorCode AllocDeviceNumberDB(const DEVICE_HWINFO_EX& hwinfo, const char* devicePath, int32_t* deviceNumber)
{
    return guarded([&] { return addDevice(hwinfo, devicePath, firstDescription(hwinfo), deviceNumber); });
}

ErrorCode AllocDeviceNumberDBForAudio(const DEVICE_HWINFO_EX& hwinfo, const char* devicePath,
                                      const char* text, int32_t* deviceNumber)
{
    return guarded([&] {
        return addDevice(hwinfo, devicePath,
                         std::string(fieldText(hwinfo.DeviceName)) + ", " + (text ? text : ""), deviceNumber);
    });
}

ErrorCode FreeDeviceNumberDB(int32_t deviceNumber)
{
    return guarded(
        [&] { return Statement("DELETE FROM device_map WHERE DeviceNumber = ?1", deviceNumber).finish(); });
}

ErrorCode FindDeviceNumberDB(const DEVICE_HWINFO_EX& hwinfo, int32_t* deviceNumber)
{
    return guarded([&] {
        required(deviceNumber) = -1;
        if (hwinfo.BoardId != 0) {
            Statement row("SELECT * FROM device_map WHERE ProductID = ?1 AND BoardID = ?2", hwinfo.ProductId,
                          hwinfo.BoardId);
            if (row.next()) {
                if (row.number(DFI_ACTIVE) != 0) {
                    return ErrorFixNumberConflict;
                }
                *deviceNumber = row.number(DFI_DEVNUM);
            } else if (ErrorCode failure = row.finish(Success)) {
                return failure;
            }
        }
        if (*deviceNumber == -1) {
            Statement row(
                "SELECT * FROM device_map WHERE ProductID = ?1 AND BusSlot = ?2 AND ifnull(Active, 0) = 0",
                hwinfo.ProductId, hwinfo.BusSlot);
            if (!row.next()) {
                const ErrorCode failure = row.finish(Success);
                return failure ? failure : ErrorDeviceNotExist;
            }
            *deviceNumber = row.number(DFI_DEVNUM);
        }
        Statement("UPDATE device_map SET DriverSPEC = ?1 WHERE DeviceNumber = ?2 AND DriverSPEC IS NOT ?1",
                  hwinfo.DriverSpec, *deviceNumber)
            .finish();
        return Success;
    });
}

ErrorCode UpdateDeviceInfoDB(const DEVICE_HWINFO_EX& hwinfo, const char* devicePath)
{
    return guarded([&] {
        if (hwinfo.DeviceNumber >= DEVICE_NUMBER_COUNT) {
            return ErrorDeviceUnrecognized;
        }
        if (ErrorCode result = makeWay(hwinfo, devicePath)) {
            return result;
        }
        // What the user and the start-up functions have set stays with the device, but not with the number:
        // another product under it starts anew.
        return Statement(R"(
        INSERT INTO device_map(DeviceNumber, ProductID, BoardID, BusSlot, Active, TerminalBoard, DriverSPEC,
                               DriverName, DevicePath)
        VALUES(?1, ?2, ?3, ?4, 1, 0, ?5, ?6, ?7)
        ON CONFLICT(DeviceNumber) DO UPDATE SET
            ProductID = excluded.ProductID, BoardID = excluded.BoardID, BusSlot = excluded.BusSlot, Active = 1,
            DriverSPEC = excluded.DriverSPEC, DriverName = excluded.DriverName, DevicePath = excluded.DevicePath,
            TerminalBoard = iif(ProductID = excluded.ProductID, TerminalBoard, 0),
            Description = iif(ProductID = excluded.ProductID, Description, NULL),
            Parameter = iif(ProductID = excluded.ProductID, Parameter, NULL),
            FusionID = iif(ProductID = excluded.ProductID, FusionID, NULL),
            TreePath = iif(ProductID = excluded.ProductID, TreePath, NULL))",
                         hwinfo.DeviceNumber, hwinfo.ProductId, hwinfo.BoardId, hwinfo.BusSlot,
                         hwinfo.DriverSpec, std::string(fieldText(hwinfo.DriverName)), devicePath)
            .finish();
    });
}

// Removes what other generations of drivers have left. Without a database there is nothing to remove.
ErrorCode ResyncDeviceInfoDB()
{
    return guarded([&] {
        return Statement("DELETE FROM device_map WHERE DriverSPEC != ?1", DRVSPEC_OV4).finish(Success);
    });
}

ErrorCode UpdateDeviceFieldADB(int32_t deviceNumber, const char* field, const char* text)
{
    return guarded([&] {
        return Statement("UPDATE device_map SET " + quotedName(field) +
                             " = ?1 WHERE ?2 = -1 OR DeviceNumber = ?2",
                         text, deviceNumber)
            .finish();
    });
}

ErrorCode UpdateDeviceFieldDB(int32_t deviceNumber, const char* field, const wchar_t* text)
{
    return guarded(
        [&] { return UpdateDeviceFieldADB(deviceNumber, field, toUtf8(text ? text : L"").c_str()); });
}

ErrorCode UpdateDeviceFieldI32DB(int32_t deviceNumber, const char* field, int32_t value)
{
    return guarded([&] { return UpdateDeviceFieldADB(deviceNumber, field, std::to_string(value).c_str()); });
}

ErrorCode QueryDeviceFieldADB(int32_t deviceNumber, const char* field, uint32_t* size, char* text)
{
    return guarded(
        [&] { return lookUpText(deviceRow(deviceNumber), field, ErrorDeviceNotExist, size, text); });
}

ErrorCode QueryDeviceFieldDB(int32_t deviceNumber, const char* field, uint32_t* size, wchar_t* text)
{
    return guarded(
        [&] { return lookUpText(deviceRow(deviceNumber), field, ErrorDeviceNotExist, size, text); });
}

ErrorCode QueryDeviceFieldI32DB(int32_t deviceNumber, const char* field, int32_t* value)
{
    return guarded([&] { return lookUpNumber(deviceRow(deviceNumber), field, ErrorDeviceNotExist, value); });
}

int32_t DeviceUpdateDescription(uint32_t boardId, const wchar_t* source, wchar_t* target)
{
    static constexpr wchar_t mark[] = L"BID#";
    static constexpr size_t markLength = 4;
    if (!source || !target) {
        return 0;
    }
    wcsncpy(target, source, MAX_DEVICE_DESC_LEN);
    target[MAX_DEVICE_DESC_LEN - 1] = L'\0';
    wchar_t* id = wcsstr(target, mark);
    if (!id) {
        return 0;
    }
    id += markLength;
    const wchar_t* rest = source + (id - target);
    rest += wcsspn(rest, L"0123456789");
    return swprintf(id, MAX_DEVICE_DESC_LEN - (id - target), L"%d%ls", boardId, rest);
}

ErrorCode DeviceSetDescription(int32_t deviceNumber, uint32_t size, const wchar_t* description)
{
    return guarded([&] {
        if (!description) {
            return ErrorBufferIsNull;
        }
        const size_t room = std::min<size_t>(size / sizeof(wchar_t), MAX_DEVICE_DESC_LEN - 1);
        std::wstring text(description, wcsnlen(description, room));
        std::replace(text.begin(), text.end(), L'/', L'-');
        return UpdateDeviceFieldDB(deviceNumber, DFN_DESC, text.c_str());
    });
}

// The size told counts the stored bytes, of which a character can take several: a text may fit where they
// would not.
ErrorCode DeviceGetDescription(int32_t deviceNumber, uint32_t* size, wchar_t* description)
{
    return guarded([&] {
        const uint32_t capacity = required(size);
        Statement row = deviceRow(deviceNumber);
        if (!row.next()) {
            return ErrorDeviceNotExist;
        }
        const std::string stored = row.text(DFI_DESC);
        if (stored.empty()) {
            return ErrorConfigDataLost;
        }
        const std::wstring text = wideFromStored(stored);
        *size = uint32_t((stored.size() + 1) * sizeof(wchar_t));
        if (capacity / sizeof(wchar_t) <= text.size()) {
            return ErrorBufferTooSmall;
        }
        *size = std::min(*size, capacity);
        wcscpy(&required(description), text.c_str());
        return Success;
    });
}
