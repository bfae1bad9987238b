// The functions of libzelkorutil: configuration database, kernel devices and events, scaling maps,
// thermocouples. libzelkor, the driver plug-ins and the tools call them.
//
// Texts of functions whose names end in `ADB`, `ADBEx` or `A` are UTF-8, the others are wide. A `size` or
// `count` pointer holds the buffer's capacity on entry and what is needed, or was written, on return.
#ifndef ZELUTIL_H
#define ZELUTIL_H

#include <stdint.h>
#include <stdlib.h>

#include "zelkctrl.h"

typedef void* HANDLE;  // an event object; null means none
typedef int32_t DEVFD; // an open kernel device; -1 means none

// ---------------------------------------------------------------------------------------------
// Device table

#define DFI_DEVNUM 0
#define DFI_PRODID 1
#define DFI_BOARDID 2
#define DFI_BUSSLOT 3
#define DFI_ACTIVE 4
#define DFI_TERMBD 5
#define DFI_DRVSPEC 6
#define DFI_DRVNAME 7
#define DFI_DEVPATH 8
#define DFI_DESC 9
#define DFI_PARAM 10
#define DFI_FUSIONID 11
#define DFI_TREEPATH 12

#define DFN_DEVNUM "DeviceNumber"
#define DFN_PRODID "ProductID"
#define DFN_BOARDID "BoardID"
#define DFN_BUSSLOT "BusSlot"
#define DFN_ACTIVE "Active"
#define DFN_TERMBD "TerminalBoard"
#define DFN_DRVSPEC "DriverSPEC"
#define DFN_DRVNAME "DriverName"
#define DFN_DEVPATH "DevicePath"
#define DFN_DESC "Description"
#define DFN_PARAM "Parameter"
#define DFN_FUSIONID "FusionID"
#define DFN_TREEPATH "TreePath"

#define DRVSPEC_OV3 3 // a plug-in of the older interface
#define DRVSPEC_OV4 4

#define DEVICE_NUMBER_COUNT 4096 // device numbers run from 0 to 4095

// One row of the device table. A text that fills its field has no terminator.
#define DEVICE_RECORD_FIELDS                                                                                 \
    int32_t DeviceNumber;                                                                                    \
    int32_t ProductID;                                                                                       \
    int32_t Active;                                                                                          \
    int32_t DriverSPEC;                                                                                      \
    char DriverName[32];                                                                                     \
    char Description[64];                                                                                    \
    char DevicePath[256];

typedef struct DEVICE_RECORD {
    DEVICE_RECORD_FIELDS
} DEVICE_RECORD;

#ifdef __cplusplus
struct DEVICE_RECORD_EX : DEVICE_RECORD {
#else
typedef struct DEVICE_RECORD_EX DEVICE_RECORD_EX;
struct DEVICE_RECORD_EX {
    DEVICE_RECORD_FIELDS
#endif
    int32_t BoardID;
    int32_t BusSlot;
};

// The kernel driver may leave the texts empty.
typedef struct DEVICE_HWINFO_EX {
    DEVICEHWINFO_V1_FIELDS
    char Description[64];
    char TreePath[64];
} DEVICE_HWINFO_EX;

ZEL_SIZE_IS(DEVICE_RECORD, 368);
ZEL_SIZE_IS(DEVICE_RECORD_EX, 376);
ZEL_SIZE_IS(DEVICE_HWINFO_EX, 212);

ZEL_ENUM(QueryType){
    QueryAll = 0,
    QueryByNumber = 1,      // the key is a decimal number
    QueryByDescription = 2, // regardless of case, as the next
    QueryByPath = 3,
};

#define ZEL_UTIL ZEL_EXTERN_C ZEL_EXPORT

// A record that is only read: C++ passes a reference, C its address.
#ifdef __cplusplus
#define ZEL_IN(type) const type&
#else
#define ZEL_IN(type) const type*
#endif

ZEL_UTIL ErrorCode CloseOrvelloConfigDB(void);

ZEL_UTIL ErrorCode EnumDeviceInfoDB(int32_t* index, int32_t* active, int32_t* deviceNumber,
                                    char* description);
ZEL_UTIL ErrorCode QueryDeviceInfoADB(QueryType type, const char* key, uint32_t* count,
                                      DEVICE_RECORD* records);
ZEL_UTIL ErrorCode QueryDeviceInfoDB(QueryType type, const wchar_t* key, uint32_t* count,
                                     DEVICE_RECORD* records);
ZEL_UTIL ErrorCode QueryDeviceInfoADBEx(QueryType type, const char* key, uint32_t* count,
                                        DEVICE_RECORD_EX* records);
ZEL_UTIL ErrorCode QueryDeviceInfoDBEx(QueryType type, const wchar_t* key, uint32_t* count,
                                       DEVICE_RECORD_EX* records);
ZEL_UTIL ErrorCode AllocDeviceNumberDB(ZEL_IN(DEVICE_HWINFO_EX) hwinfo, const char* devicePath,
                                       int32_t* deviceNumber);
ZEL_UTIL ErrorCode AllocDeviceNumberDBForAudio(ZEL_IN(DEVICE_HWINFO_EX) hwinfo, const char* devicePath,
                                               const char* text, int32_t* deviceNumber);
ZEL_UTIL ErrorCode FreeDeviceNumberDB(int32_t deviceNumber);
ZEL_UTIL ErrorCode FindDeviceNumberDB(ZEL_IN(DEVICE_HWINFO_EX) hwinfo, int32_t* deviceNumber);
ZEL_UTIL ErrorCode UpdateDeviceInfoDB(ZEL_IN(DEVICE_HWINFO_EX) hwinfo, const char* devicePath);
ZEL_UTIL ErrorCode ResyncDeviceInfoDB(void);

// A field is a column of the device table (`DFN_...`). Writes with device number -1 reach every row.
ZEL_UTIL ErrorCode UpdateDeviceFieldADB(int32_t deviceNumber, const char* field, const char* text);
ZEL_UTIL ErrorCode UpdateDeviceFieldDB(int32_t deviceNumber, const char* field, const wchar_t* text);
ZEL_UTIL ErrorCode UpdateDeviceFieldI32DB(int32_t deviceNumber, const char* field, int32_t value);
ZEL_UTIL ErrorCode QueryDeviceFieldADB(int32_t deviceNumber, const char* field, uint32_t* size, char* text);
ZEL_UTIL ErrorCode QueryDeviceFieldDB(int32_t deviceNumber, const char* field, uint32_t* size, wchar_t* text);
ZEL_UTIL ErrorCode QueryDeviceFieldI32DB(int32_t deviceNumber, const char* field, int32_t* value);

// Descriptions: sizes are in bytes. `DeviceUpdateDescription` copies a description of up to 63 characters and
// puts the board id behind its "BID#"; it answers how many characters then follow that mark.
ZEL_UTIL int32_t DeviceUpdateDescription(uint32_t boardId, const wchar_t* source, wchar_t* target);
ZEL_UTIL ErrorCode DeviceSetDescription(int32_t deviceNumber, uint32_t size, const wchar_t* description);
ZEL_UTIL ErrorCode DeviceGetDescription(int32_t deviceNumber, uint32_t* size, wchar_t* description);

// ---------------------------------------------------------------------------------------------
// Products, properties and texts

#define PROPATTR_ATTR "Attribute"
#define PROPATTR_TYPE "Type"
#define PROPATTR_DESC "Description"
#define PROPATTR_TIP "Tip"
#define ENUMSTR_SYMBOL "Symbol"
#define ENUMSTR_ID "ID"
#define ENUMSTR_TEXT "Text"
#define PROPACCESS_READONLY 0
#define PROPACCESS_READWRITE 1

// `row` holds the nine texts of a product; a non-zero answer ends the enumeration.
typedef int (*SupportedProductCallback)(const char* const* row, void* user);
typedef void (*StoredPropertyCallback)(uint32_t category, uint32_t id, int32_t replay, uint32_t size,
                                       void* value, void* user);
typedef void (*EnumTextCallback)(const char* text, void* user);

ZEL_UTIL ErrorCode EnumSupportedProductDB(SupportedProductCallback callback, void* user);
ZEL_UTIL ErrorCode QueryDeviceBusTypeDB(uint32_t productId, uint32_t* size, char* text);
ZEL_UTIL ErrorCode QueryMiscField(const char* name, uint32_t* size, char* value);

ZEL_UTIL ErrorCode PropIdToAttrDB(uint32_t id, const char* field, uint32_t* size, char* text);
ZEL_UTIL ErrorCode PropIdToAttrI32DB(uint32_t id, const char* field, uint32_t* value);
ZEL_UTIL ErrorCode PropSymToAttrDB(const char* symbol, const char* field, uint32_t* size, char* text);
ZEL_UTIL ErrorCode PropSymToAttrI32DB(const char* symbol, const char* field, uint32_t* value);

// A category is a module type, with the module's index in the upper 16 bits.
ZEL_UTIL ErrorCode PropReadValueDB(uint32_t productId, uint32_t category, uint32_t id, uint32_t* size,
                                   void* buffer);
ZEL_UTIL ErrorCode PropWriteValueDB(uint32_t productId, uint32_t category, uint32_t id, uint32_t size,
                                    const void* value);
ZEL_UTIL ErrorCode PropEnumerateDB(uint32_t productId, uint32_t category, StoredPropertyCallback callback,
                                   void* user);

ZEL_UTIL ErrorCode PropStringToValueA(uint32_t id, const char* text, uint32_t* size, void* buffer);
ZEL_UTIL ErrorCode PropStringToValue(uint32_t id, const wchar_t* text, uint32_t* size, void* buffer);
ZEL_UTIL ErrorCode PropValueToStringA(uint32_t id, uint32_t size, const void* value, uint32_t* length,
                                      char* text);
ZEL_UTIL ErrorCode PropValueToString(uint32_t id, uint32_t size, const void* value, uint32_t* length,
                                     wchar_t* text);

ZEL_UTIL ErrorCode EnumToStringEx(const wchar_t* category, int32_t id, int32_t language, uint32_t count,
                                  wchar_t* text);
ZEL_UTIL ErrorCode EnumToString(const wchar_t* category, int32_t id, uint32_t count, wchar_t* text);
ZEL_UTIL ErrorCode StringToEnum(const wchar_t* category, const wchar_t* text, int32_t* id);
ZEL_UTIL ErrorCode EnumStrEnumerateDB(const char* category, const char* column, EnumTextCallback callback,
                                      void* user);
ZEL_UTIL ErrorCode QueryVrgInfoDB(int32_t id, int32_t* unit, MathInterval* range, uint32_t size,
                                  wchar_t* description);

// ---------------------------------------------------------------------------------------------
// Kernel devices

// Opens the device's node and maps the block that it shares with its kernel driver, which must have the
// size that the caller expects.
ZEL_UTIL ErrorCode DeviceOpenKernDevice(uint32_t deviceNumber, uint32_t accessMode, uint32_t szofKShared,
                                        DEVFD* devFd, void** kshared);
ZEL_UTIL void DeviceCloseKernDevice(uint32_t szofKShared, DEVFD devFd, void* kshared);

ZEL_UTIL ErrorCode DeviceDbgReadRegisters(DEVFD devFd, uint64_t address, uint32_t length, uint8_t* buffer);
ZEL_UTIL ErrorCode DeviceDbgWriteRegisters(DEVFD devFd, uint64_t address, uint32_t length,
                                           const uint8_t* buffer);

// ---------------------------------------------------------------------------------------------
// Event objects

#define WAIT_OBJECT_0 0u
#define WAIT_ABANDONED_0 0x80u
#define WAIT_TIMEOUT 0x102u
#define WAIT_FAILED 0xFFFFFFFFu
#define INFINITE 0xFFFFFFFFu
#define MAXIMUM_WAIT_OBJECTS 64
#define EVENT_NAME_LEN_MAX 31

// Only the name is used.
ZEL_UTIL HANDLE CreateEvent(void* attributes, int32_t manualReset, int32_t initialState, const char* name);
ZEL_UTIL int32_t SetEvent(HANDLE event);
ZEL_UTIL int32_t ResetEvent(HANDLE event);
ZEL_UTIL int32_t CloseHandle(HANDLE event);
ZEL_UTIL uint32_t WaitForMultipleObjects(uint32_t count, const HANDLE* handles, int32_t waitAll,
                                         uint32_t timeout);

// The event that tells all processes of a device's removal (kind 0) or arrival (kind 1).
ZEL_UTIL HANDLE DeviceCreatePnpEvent(uint32_t kind, uint32_t productId, int32_t deviceNumber);

// ---------------------------------------------------------------------------------------------
// Value ranges and scaling maps

// One range that a card offers, with the code that selects it.
typedef struct VRG_INFO {
    uint32_t VrgType;
    uint32_t Gain;
    double RangeLow;
    double RangeHigh;
} VRG_INFO;

#pragma pack(push, 4)

// The map of one range; its pieces stand back to back.
typedef struct SCALE_TABLE {
    uint32_t VrgType;
    uint32_t Gain;
    uint32_t PieceCount;
    MapFuncPiece Pieces[1];
} SCALE_TABLE;

#pragma pack(pop)

ZEL_SIZE_IS(VRG_INFO, 24);
ZEL_SIZE_IS(SCALE_TABLE, 44);

#define AI_DEF_PIECE_COUNT 1
#define AO_DEF_PIECE_COUNT 2
#define AI_PIECE_COUNT_WITH_RNG 3

#define ANALOG_LSB_SPAN(low, high, bin_span) (((high) - (low)) / (bin_span))
#define ANALOG_LSB_BITS(low, high, bits) ANALOG_LSB_SPAN(low, high, (double)(1ULL << (bits)))

static inline SCALE_TABLE* AllocScalingTable(uint32_t size)
{
    return (SCALE_TABLE*)malloc(((size_t)size + 3) / 4 * 4);
}

static inline void FreeScalingTable(SCALE_TABLE* table)
{
    free(table);
}

ZEL_UTIL const VRG_INFO* VrgFindItemByGain(uint32_t gain, const VRG_INFO* table, uint32_t count);
ZEL_UTIL const VRG_INFO* VrgFindItemByVrgType(uint32_t vrgType, const VRG_INFO* table, uint32_t count);

ZEL_UTIL uint32_t SizeOfMapFuncPieces(const MapFuncPiece* pieces, uint32_t count);
// 0 when `size` bytes are not made of whole, sound pieces.
ZEL_UTIL uint32_t CountOfMapFuncPieces(const MapFuncPiece* pieces, uint32_t size);
ZEL_UTIL uint32_t AiCalcLogicalChanCount(const uint8_t* connectionTypes, uint32_t count);

// The builders write the table's head and its pieces; the caller provides the room. Calibrated ones take
// two codes: `lo` stands for the value `origin`, `hi` for `origin + span`.
ZEL_UTIL void AiBuildMapFunc(const VRG_INFO* vrg, uint32_t bits, SCALE_TABLE* table);
ZEL_UTIL void AiBuildMapFuncByCalParam(const VRG_INFO* vrg, uint32_t bits, uint32_t hi, uint32_t lo,
                                       double span, double origin, SCALE_TABLE* table);
ZEL_UTIL void AiBuildMapFuncByCalParamWithRangeRestriction(const VRG_INFO* vrg, uint32_t bits, uint32_t hi,
                                                           uint32_t lo, double span, double origin,
                                                           SCALE_TABLE* table);
ZEL_UTIL void AoBuildMapFuncByCalParam(const VRG_INFO* vrg, uint32_t hi, uint32_t lo, double span,
                                       double origin, double lowOffset, SCALE_TABLE* table);
ZEL_UTIL void AoBuildMapFuncByCalParamAndExtRef(const VRG_INFO* vrg, uint32_t bits, uint32_t hi, uint32_t lo,
                                                double span, double origin, uint32_t reversed, double extRef,
                                                SCALE_TABLE* table);
ZEL_UTIL void AoBuildVoltageMapFunc(const VRG_INFO* vrg, uint32_t bits, uint32_t reversed, double extRef,
                                    SCALE_TABLE* table);
ZEL_UTIL void AoBuildCurrentMapFunc(const VRG_INFO* vrg, uint32_t bits, uint32_t codeOffset,
                                    SCALE_TABLE* table);

#define AiBuildDefaultMapFunc AiBuildMapFunc
#define AoBuildVoltageDefaultMapFunc AoBuildVoltageMapFunc
#define AoBuildCurrentDefaultMapFunc AoBuildCurrentMapFunc

ZEL_UTIL void UserFreqToCounterDivider(uint32_t clock, double frequency, uint16_t* divider1,
                                       uint16_t* divider2);

// ---------------------------------------------------------------------------------------------
// Temperatures. Thermocouple types: 0 J, 1 K, 2 S, 3 T, 4 B, 5 R, 6 E, 7 N.

// One range of a resistance thermometer: the resistances at its ends and where the polynomials change.
typedef struct RTD_INFO {
    uint32_t VrgType;
    uint32_t Gain;
    int32_t LowResult;  // reported below the range
    int32_t HighResult; // reported above it
    double Span;
    double Offset;
    double Breakpoint[3];
    double LowCoef[5]; // of u^4, u^3, u^2, u and 1
    double HighCoef[5];
} RTD_INFO;

ZEL_SIZE_IS(RTD_INFO, 136);

ZEL_UTIL double ThermoTemperature(double millivolts, uint32_t type);
ZEL_UTIL double GetCjcErrorVoltage(double celsius, uint32_t type);
ZEL_UTIL double GetThermoTemperature(double volts, uint32_t type);
ZEL_UTIL double GetCjcVoltage(double celsius, uint32_t type);
ZEL_UTIL double GetActualThermoValue(double celsius, int32_t valueRange);
ZEL_UTIL double GetActualThermoVolt(double volts, int32_t valueRange);
ZEL_UTIL double TemperatureScales(double celsius, int32_t scale);

ZEL_UTIL const RTD_INFO* RtdFindItemByVrgType(uint32_t vrgType, const RTD_INFO* table, uint32_t count);
ZEL_UTIL void RtdBuildMapFuncByCalParam(const RTD_INFO* rtd, uint32_t hi, uint32_t lo, SCALE_TABLE* table);

#endif
