// The C functions of liblumo300, which reaches the remote I/O modules of the LUMO and BRIX lines through the
// EtherCAT master. Programs that measure need none of them: the library is also the modules' driver plug-in,
// so the controls of zelkctrl.h serve a module like a card. These are for tools that look after the bus.
//
//     void* master;
//     uint32_t high, low;
//     if (LUMO300ECAT_Open(&master, 0) == ERR_SUCCESS) {
//         ErrorCode result = ChkRetValue(master, 1, ECAT_DIO_GetValues(master, 1, 0x911, &high, &low));
//     }
//
// Any thread may call them. `handle` is what an open handed out, `slave` the `dwSlaveId` of a module.
#ifndef LUMO300_H
#define LUMO300_H

#include <stdbool.h>

#include "zelkctrl.h"

#define LUMO_API ZEL_EXTERN_C ZEL_EXPORT

// What the functions answer, beside -1 for a null handle and some values of `ErrorCode`.
enum {
    ERR_SUCCESS = 0,
    ERR_HANDLE_INVALID = 1,  // there is no master
    ERR_INTERNAL_FAILED = 2, // a request to the master failed
    ERR_CHANNEL_INVALID = 3,
    ERR_LENGTH_INVALID = 4,         // the master returned an image or an entry of another length
    ERR_FUNC_PARAMETER_INVALID = 5, // a null pointer
    ERR_PARAMETER_INVALID = ERR_FUNC_PARAMETER_INVALID,
    ERR_PROPERTY_PARAMETER_INVALID = 6,  // a value that the module does not accept
    WARM_PROPERTY_PARAMETER_INVALID = 7, // a value outside the module's range: the nearest one was sent
};

#define ERR_NOT_SUPPORT ErrorFuncNotSpted
#define ERR_DATA_TYPE_INVALID WarningPropValueOutOfRange
#define ERR_DEVICE_NON ErrorDeviceNotExist
#define ERR_ECAT_DEVICE_STOP ErrorDeviceCommunicationFailed

#define MAX_OV_ECAT_SLAVE_NUM 512
#define MAX_ECAT_SLAVE_DATA_SIZE 1486    // bytes of a process image
#define MAX_ECAT_SLAVE_ESC_DATA_SIZE 256 // bytes of one access to the slave controller's registers

#define SLAVE_WORKING_STATUS_INVALID 0xFFFFFFFFu
#define SLAVE_WORKING_STATUS_RUNNING 0x1001
#define SLAVE_WORKING_STATUS_STOP 0x1002
#define SLAVE_WORKING_STATUS_REMOVED 0x1003

enum {
    EEPROM_SYNCMODE_SOF = 0,
    EEPROM_SYNCMODE_LATCH = 1,
    EEPROM_SYNCMODE_SYNC0 = 2,
    EEPROM_SYNCMODE_SYNC1 = 3
};

// A slave as the master lists it.
typedef struct ECAT_SLAVE_DEVICE_INFO {
    uint32_t dwSlaveId;   // the bus slot in the device table
    uint32_t dwProductId; // a `PID_...`, not the product id of the device table
    uint32_t dwRevision;
    uint32_t dwAliasAddress;
    uint32_t dwManufacture;
    char szProductName[32];
    uint16_t dwRingId;
    uint16_t dwGroupId;
} ECAT_SLAVE_DEVICE_INFO;

ZEL_SIZE_IS(ECAT_SLAVE_DEVICE_INFO, 56);

// The EtherCAT product codes.
// clang-format off
enum {
    PID_BRIX308 = 0x00060308, PID_LUMO308 = 0x00070308,
    PID_BRIX312 = 0x00060312, PID_LUMO312 = 0x00070312,
    PID_BRIX317 = 0x00060317, PID_LUMO317 = 0x00070317,
    PID_BRIX322 = 0x00060322, PID_LUMO322 = 0x00070322,
    PID_BRIX334 = 0x00060334, PID_LUMO334 = 0x00070334,
    PID_BRIX341 = 0x00060341, PID_LUMO341 = 0x00070341,
    PID_BRIX356 = 0x00060356, PID_LUMO356 = 0x00070356,
    PID_BRIX362 = 0x00060362, PID_LUMO362 = 0x00070362,
    PID_BRIX369 = 0x00060369, PID_LUMO369 = 0x00070369,
    PID_BRIX373 = 0x00060373, PID_LUMO373 = 0x00070373,
    PID_BRIX385 = 0x00060385, PID_LUMO385 = 0x00070385,
                              PID_LUMO327 = 0x00070327,
                              PID_LUMO391 = 0x00070391,
    PID_BRIX362_V1 = 0x4B200362, // two older builds, with a word for each line
    PID_LUMO373_V1 = 0x4B200373,
};
// clang-format on

// The modules' codes of their ranges.
enum {
    LUMO300_mV_Neg50To50 = 0x0101,
    LUMO300_mV_Neg100To100 = 0x0102,
    LUMO300_mV_Neg150To150 = 0x0103,
    LUMO300_mV_Neg500To500 = 0x0104,
    LUMO300_V_Neg1To1 = 0x0140,
    LUMO300_V_Neg2AndHalfTo2AndHalf = 0x0141,
    LUMO300_V_Neg5To5 = 0x0142,
    LUMO300_V_Neg10To10 = 0x0143,
    LUMO300_mV_0To150 = 0x0105,
    LUMO300_mV_0To500 = 0x0106,
    LUMO300_V_0To1 = 0x0145,
    LUMO300_V_0To5 = 0x0147,
    LUMO300_V_0To10 = 0x0148,
    LUMO300_Pt100_Neg50To150 = 0x03A4,
    LUMO300_Pt100_0To100 = 0x03A5,
    LUMO300_Pt100_0To200 = 0x03A6,
    LUMO300_Pt100_0To400 = 0x03A7,
    LUMO300_Pt100_Neg200To200 = 0x03A2,
    LUMO300_Pt392_Neg50To150 = 0x03C4,
    LUMO300_Pt392_0To100 = 0x03C5,
    LUMO300_Pt392_0To200 = 0x03C6,
    LUMO300_Pt392_0To400 = 0x03C7,
    LUMO300_Pt392_Neg200To200 = 0x03C2,
    LUMO300_Pt1000_Neg40To160 = 0x03E2,
    LUMO300_Balcon500_Neg30To120 = 0x0300,
    LUMO300_Ni518_Neg80To100 = 0x0320,
    LUMO300_Ni518_0To100 = 0x0321,
    LUMO300_Jtype_0To760C = 0x0400,
    LUMO300_Ktype_0To1370C = 0x0420,
    LUMO300_Ttype_Neg100To400C = 0x0440,
    LUMO300_Etype_0To1000C = 0x0460,
    LUMO300_Rtype_500To1750C = 0x0480,
    LUMO300_Stype_500To1750C = 0x04A0,
    LUMO300_Btype_500To1800C = 0x04C0,
    LUMO300_Ntype_Neg270To1300C = 0x04E1,
    LUMO300_mA_4To20 = 0x0180,
    LUMO300_mA_Neg20To20 = 0x0181,
    LUMO300_mA_0To20 = 0x0182,
    LUMO300_V_0To30 = 0xA001,
    LUMO300_A_0To3 = 0xA002,
};

enum { BurnoutValue_DownScale = 0, BurnoutValue_UpScale = 1 };
enum { Mode_Encoder = 0, Mode_BiDirection = 1, Mode_TwoPulse = 2, Mode_UnKnown = 0xFFFF }; // of counters

// The ends of the filters' times.
#define LUMO391_DI_FLT_TIME_RANGE_MIN 0.1
#define LUMO391_DI_FLT_TIME_RANGE_MAX 3276.8
#define LUMO312_CT_FLT_TIME_RANGE_MIN 0.0003
#define LUMO312_CT_FLT_TIME_RANGE_MAX 0.0384

// ---------------------------------------------------------------------------------------------
// The master. These answer `ERR_SUCCESS` or `ERR_INTERNAL_FAILED`. A `length` holds the bytes of `data` on
// entry and the bytes that were moved on return, 0 after a failed request.

// The process has one connection, which the controls use too. Close it once for each `ECAT_Open`, and never
// for `LUMO3KIO_Open` or `LUMO300ECAT_Open`: one close too many ends it for all. `ERR_HANDLE_INVALID`: no
// master.
LUMO_API int32_t ECAT_Open(void** handle);
LUMO_API int32_t ECAT_Close(void* handle);
// Lists the slaves. `size`: the bytes of the buffer on entry, the number of records on return.
LUMO_API int32_t ECAT_GetSlaveArrayInfo(void* handle, uint8_t* buffer, uint32_t* size);
// Version texts such as "4, 1, 7, 0", cut to `size` bytes.
LUMO_API int32_t ECAT_GetDriverVersion(void* handle, uint8_t* buffer, uint32_t* size);
LUMO_API int32_t ECAT_GetDllVersion(void* handle, uint8_t* buffer, uint32_t* size);
// Lets the master look for its slaves anew, restart them after a download, and start or stop its cycle.
LUMO_API int32_t ECAT_ResetSystemConnection(void* handle);
LUMO_API int32_t ECAT_StartAutoRestart(void* handle);
LUMO_API int32_t ECAT_StartCyclicProcessData(void* handle);
LUMO_API int32_t ECAT_StopCyclicProcessData(void* handle);
// Both functions answer a `SLAVE_WORKING_STATUS_...`, which is -1 when the request fails.
LUMO_API int32_t ECAT_GetSlaveWorkingStatus(void* handle, uint32_t slave);
LUMO_API int32_t ECAT_RecoverFromFwDownload(void* handle, uint32_t slave);
// Tells the master that a program begins, or ceases, to use the slave.
LUMO_API int32_t ECAT_OpenSlaveCount(void* handle, uint32_t slave);
LUMO_API int32_t ECAT_CloseSlaveCount(void* handle, uint32_t slave);
// Process images.
LUMO_API int32_t ECAT_GetCyclicInputProcessData(void* handle, uint32_t slave, uint8_t* data,
                                                uint32_t* length);
LUMO_API int32_t ECAT_GetSlaveUpdateInputData(void* handle, uint32_t slave, uint8_t* data, uint32_t* length);
LUMO_API int32_t ECAT_GetSlaveUpdateOutputData(void* handle, uint32_t slave, uint8_t* data, uint32_t* length);
LUMO_API int32_t ECAT_InitSlaveUpdateOutputData(void* handle, uint32_t slave, const uint8_t* data,
                                                uint32_t* length);
// Replaces bits of the output image by the same bits of `image`. `bits`: the first one in the low half and
// the last one in the high half on entry, the number of bytes that they touch on return.
LUMO_API int32_t ECAT_SetCyclicOutputProcessData(void* handle, uint32_t slave, const uint8_t* image,
                                                 uint32_t* bits);
// Reads and writes an entry of the object dictionary, or a whole object.
LUMO_API int32_t ECAT_StatusQueryODEntry(void* handle, uint32_t slave, uint32_t index, uint32_t subIndex,
                                         uint8_t* data, uint32_t* length);
LUMO_API int32_t ECAT_CmdRequestODEntry(void* handle, uint32_t slave, uint32_t index, uint32_t subIndex,
                                        const uint8_t* data, uint32_t* length);
LUMO_API int32_t ECAT_ReadODBlock(void* handle, uint32_t slave, uint32_t index, int32_t stripSubIndex0,
                                  uint8_t* data, uint32_t* length);
LUMO_API int32_t ECAT_WriteODBlock(void* handle, uint32_t slave, uint32_t index, int32_t stripSubIndex0,
                                   const uint8_t* data, uint32_t* length);
// Registers of the slave controller. `length` returns as 268, the size of the request.
LUMO_API int32_t ECAT_GetEscRegister(void* handle, uint32_t slave, uint32_t address, uint8_t* data,
                                     uint32_t* length);
LUMO_API int32_t ECAT_SetEscRegister(void* handle, uint32_t slave, uint32_t address, const uint8_t* data,
                                     uint32_t* length);
// An `EEPROM_SYNCMODE_...`.
LUMO_API int32_t ECAT_ReadEepromIOSyncMode(void* handle, uint32_t slave, uint32_t* mode);
LUMO_API int32_t ECAT_WriteEepromIOSyncMode(void* handle, uint32_t slave, const uint32_t* mode);
// Downloads. `status` receives the slave's verdict: 0 accepted, '4' a file for another module.
LUMO_API int32_t ECAT_WriteEeprom(void* handle, uint32_t slave, const uint8_t* image, uint32_t length);
LUMO_API int32_t ECAT_WriteFirmwareFlash(void* handle, uint32_t slave, uint32_t reserved,
                                         const char* fileName, char* status, const uint8_t* image,
                                         uint32_t length);

// With an underscore, 1 stands for done and 0 for failed. `_ECAT_Open` answers the descriptor or -1.
LUMO_API int32_t _ECAT_Open(void);
LUMO_API int32_t _ECAT_Close(void* handle);
LUMO_API int32_t _ECAT_GetSlaveArrayInfo(void* handle, uint8_t* buffer, uint32_t* size);
LUMO_API int32_t _ECAT_GetDriverVersion(void* handle, uint8_t* buffer, uint32_t* size);
LUMO_API int32_t _ECAT_GetDllVersion(void* handle, uint8_t* buffer, uint32_t* size);
LUMO_API int32_t _ECAT_ResetSystemConnection(void* handle);
LUMO_API int32_t _ECAT_StartAutoRestart(void* handle);
LUMO_API int32_t _ECAT_StartCyclicProcessData(void* handle);
LUMO_API int32_t _ECAT_StopCyclicProcessData(void* handle);
LUMO_API int32_t _ECAT_GetSlaveWorkingStatus(void* handle, uint32_t slave);
LUMO_API int32_t _ECAT_RecoverFromFwDownload(void* handle, uint32_t slave);
LUMO_API int32_t _ECAT_OpenSlaveCount(void* handle, uint32_t slave);
LUMO_API int32_t _ECAT_CloseSlaveCount(void* handle, uint32_t slave);
LUMO_API int32_t _ECAT_GetCyclicInputProcessData(void* handle, uint32_t slave, uint8_t* data,
                                                 uint32_t* length);
LUMO_API int32_t _ECAT_GetSlaveUpdateInputData(void* handle, uint32_t slave, uint8_t* data, uint32_t* length);
LUMO_API int32_t _ECAT_GetSlaveUpdateOutputData(void* handle, uint32_t slave, uint8_t* data,
                                                uint32_t* length);
LUMO_API int32_t _ECAT_InitSlaveUpdateOutputData(void* handle, uint32_t slave, const uint8_t* data,
                                                 uint32_t* length);
LUMO_API int32_t _ECAT_SetCyclicOutputProcessData(void* handle, uint32_t slave, const uint8_t* image,
                                                  uint32_t* bits);
LUMO_API int32_t _ECAT_StatusQueryODEntry(void* handle, uint32_t slave, uint32_t index, uint32_t subIndex,
                                          uint8_t* data, uint32_t* length);
LUMO_API int32_t _ECAT_CmdRequestODEntry(void* handle, uint32_t slave, uint32_t index, uint32_t subIndex,
                                         const uint8_t* data, uint32_t* length);
LUMO_API int32_t _ECAT_ReadODBlock(void* handle, uint32_t slave, uint32_t index, int32_t stripSubIndex0,
                                   uint8_t* data, uint32_t* length);
LUMO_API int32_t _ECAT_WriteODBlock(void* handle, uint32_t slave, uint32_t index, int32_t stripSubIndex0,
                                    const uint8_t* data, uint32_t* length);
LUMO_API int32_t _ECAT_GetEscRegister(void* handle, uint32_t slave, uint32_t address, uint8_t* data,
                                      uint32_t* length);
LUMO_API int32_t _ECAT_SetEscRegister(void* handle, uint32_t slave, uint32_t address, const uint8_t* data,
                                      uint32_t* length);
LUMO_API int32_t _ECAT_ReadEepromIOSyncMode(void* handle, uint32_t slave, uint32_t* mode);
LUMO_API int32_t _ECAT_WriteEepromIOSyncMode(void* handle, uint32_t slave, const uint32_t* mode);
LUMO_API int32_t _ECAT_WriteEeprom(void* handle, uint32_t slave, const uint8_t* image, uint32_t length);
LUMO_API int32_t _ECAT_WriteFirmwareFlash(void* handle, uint32_t slave, uint32_t reserved,
                                          const char* fileName, char* status, const uint8_t* image,
                                          uint32_t length);

// Opens the master once for all callers. While there is none the handle is null, and only the first try
// answers `ERR_HANDLE_INVALID`.
LUMO_API int32_t LUMO3KIO_Open(void** handle);
// As the functions of the master, but -1 for a null handle.
LUMO_API int32_t LUMO3KIO_GetSlaveArrayInfo(void* handle, uint8_t* buffer, uint32_t* size);
LUMO_API int32_t LUMO3KIO_GetDriverVer(void* handle, uint8_t* buffer, uint32_t* size);
LUMO_API int32_t LUMO3KIO_ResetSystemConnection(void* handle);
LUMO_API int32_t LUMO3KIO_StartAutoRestart(void* handle);
LUMO_API int32_t LUMO3KIO_GetSlaveWorkingStatus(void* handle, uint32_t slave);
LUMO_API int32_t LUMO3KIO_RecoverFromFwDownload(void* handle, uint32_t slave);
LUMO_API int32_t LUMO3KIO_OpenSlaveCount(void* handle, uint32_t slave);
LUMO_API int32_t LUMO3KIO_CloseSlaveCount(void* handle, uint32_t slave);
LUMO_API int32_t LUMO3KIO_GetSlaveUpdateOutputData(void* handle, uint32_t slave, uint8_t* data,
                                                   uint32_t* length);
LUMO_API int32_t LUMO3KIO_SetCyclicOutputProcessData(void* handle, uint32_t slave, const uint8_t* image,
                                                     uint32_t* bits);
LUMO_API int32_t LUMO3KIO_WriteEeprom(void* handle, uint32_t slave, const uint8_t* image, uint32_t length);
LUMO_API int32_t LUMO3KIO_WriteFirmwareFlash(void* handle, uint32_t slave, uint32_t reserved,
                                             const char* fileName, char* status, const uint8_t* image,
                                             uint32_t length);

// ---------------------------------------------------------------------------------------------
// Slaves

// Opens the master as `LUMO3KIO_Open` does, and reads the list of its slaves into the slave table.
LUMO_API int32_t LUMO300ECAT_Open(void** handle, uint32_t unused);
LUMO_API int32_t LUMO300ECAT_ResetSystemConnection(void* handle);
LUMO_API int32_t LUMO300_StartAutoRestart(void* handle);
LUMO_API int32_t LUMO300_OpenSlaveCount(void* handle, uint32_t slave);
LUMO_API int32_t LUMO300_CloseSlaveCount(void* handle, uint32_t slave);
LUMO_API int32_t LUMO300_RecoverFromFwDownload(void* handle, uint32_t slave);
// The place of a slave in that table, or -1.
LUMO_API int32_t getSlaveIDx(uint32_t slave);
// From the table; 0 for an unknown slave.
LUMO_API int32_t LUMO300ECAT_GetRevision(void* handle, uint32_t slave, uint32_t* revision);
LUMO_API int32_t LUMO300ECAT_GetGroupId(void* handle, uint32_t slave, uint16_t* group);
// From the table; `ErrorDeviceNotExist` for an unknown slave.
LUMO_API int32_t ECAT_GetSlaveEepromRevision(void* handle, uint32_t slave, uint32_t* revision);
LUMO_API int32_t ECAT_GetSlaveProductName(void* handle, uint32_t slave, char* name, uint32_t length);
// 32 bytes, without a terminator when the text fills them.
LUMO_API int32_t LUMO300ECAT_GetFWVersion(void* handle, uint32_t slave, uint8_t* text);
LUMO_API int32_t LUMO_Common_GetFirmwareVersion(void* handle, uint32_t slave, uint8_t* text);
// Downloads from a file: `ERR_HANDLE_INVALID` when it does not open.
LUMO_API int32_t LUMO300_WriteEeprom(void* handle, uint32_t slave, const char* fileName);
LUMO_API int32_t LUMO300_WriteFirmwareFlash(void* handle, uint32_t slave, uint32_t reserved,
                                            const char* fileName, char* status);
// Why a request failed: `ErrorDeviceNotExist` (removed), `ErrorDeviceCommunicationFailed` (stopped), or
// `ERR_INTERNAL_FAILED`.
LUMO_API int32_t ECAT_GetSlaveLastError(void* handle, uint32_t slave);
// The `ErrorCode` for an answer such as `ERR_SUCCESS`; not for the 1 and 0 of the `_ECAT_` functions.
LUMO_API ErrorCode ChkRetValue(void* handle, uint32_t slave, int32_t result);

// ---------------------------------------------------------------------------------------------
// Inputs, outputs and settings. Each operation has a function that takes the product id of the device table
// and answers `ErrorFuncNotSpted` for a product without it, and one for each type of module that has it.
// Reads leave their outputs alone when they fail, unless it says otherwise.

// A bit of `low` for each input, or for each output of a module without inputs. `high` is 0.
LUMO_API int32_t ECAT_DIO_GetValues(void* handle, uint32_t slave, uint32_t product, uint32_t* high,
                                    uint32_t* low);
LUMO_API int32_t LUMO362V1_DIO_GetValues(void* handle, uint32_t slave, uint32_t* high, uint32_t* low);
LUMO_API int32_t LUMO362_DIO_GetValues(void* handle, uint32_t slave, uint32_t* high, uint32_t* low);
LUMO_API int32_t LUMO369_DIO_GetValues(void* handle, uint32_t slave, uint32_t* high, uint32_t* low);
LUMO_API int32_t LUMO317_DIO_GetValues(void* handle, uint32_t slave, uint32_t* high, uint32_t* low);
LUMO_API int32_t LUMO373V1_DIO_GetValues(void* handle, uint32_t slave, uint32_t* high, uint32_t* low);
LUMO_API int32_t LUMO373_DIO_GetValues(void* handle, uint32_t slave, uint32_t* high, uint32_t* low);
LUMO_API int32_t LUMO385_DIO_GetValues(void* handle, uint32_t slave, uint32_t* high, uint32_t* low);
LUMO_API int32_t LUMO391_DIO_GetValues(void* handle, uint32_t slave, uint32_t* high, uint32_t* low);

// The outputs as they were last set.
LUMO_API int32_t ECAT_DO_GetValues(void* handle, uint32_t slave, uint32_t product, uint32_t* high,
                                   uint32_t* low);
LUMO_API int32_t LUMO391_DO_GetValues(void* handle, uint32_t slave, uint32_t* high, uint32_t* low);

// Sets all outputs.
LUMO_API int32_t ECAT_DO_SetValues(void* handle, uint32_t slave, uint32_t product, uint32_t high,
                                   uint32_t low);
LUMO_API int32_t LUMO373V1_DO_SetValues(void* handle, uint32_t slave, uint32_t high, uint32_t low);
LUMO_API int32_t LUMO373_DO_SetValues(void* handle, uint32_t slave, uint32_t high, uint32_t low);
LUMO_API int32_t LUMO385_DO_SetValues(void* handle, uint32_t slave, uint32_t high, uint32_t low);
LUMO_API int32_t LUMO391_DO_SetValues(void* handle, uint32_t slave, uint32_t high, uint32_t low);

// Sets one: 1 is on, any other value off (LUMO373V1: any odd value is on).
LUMO_API int32_t ECAT_DO_SetValue(void* handle, uint32_t slave, uint32_t product, uint16_t channel,
                                  int32_t value);
LUMO_API int32_t LUMO373V1_DO_SetValue(void* handle, uint32_t slave, uint16_t channel, int32_t value);
LUMO_API int32_t LUMO373_DO_SetValue(void* handle, uint32_t slave, uint16_t channel, int32_t value);
LUMO_API int32_t LUMO385_DO_SetValue(void* handle, uint32_t slave, uint16_t channel, int32_t value);
LUMO_API int32_t LUMO391_DO_SetValue(void* handle, uint32_t slave, uint16_t channel, int32_t value);

// The input filter, one for the whole module. Its time falls to the next of 0.1, 0.2, 0.4 ... 3276.8.
LUMO_API int32_t ECAT_DI_GetFilterEnabled(void* handle, uint32_t slave, uint32_t product, uint16_t channel,
                                          uint16_t* enabled);
LUMO_API int32_t LUMO391_DI_GetFilterEnabled(void* handle, uint32_t slave, uint16_t channel,
                                             uint16_t* enabled);
LUMO_API int32_t ECAT_DI_SetFilterEnabled(void* handle, uint32_t slave, uint32_t product, uint16_t channel,
                                          uint16_t enabled);
LUMO_API int32_t LUMO391_DI_SetFilterEnabled(void* handle, uint32_t slave, uint16_t channel,
                                             uint16_t enabled);
LUMO_API int32_t ECAT_DI_GetFilterValue(void* handle, uint32_t slave, uint32_t product, uint16_t channel,
                                        double* time);
LUMO_API int32_t LUMO391_DI_GetFilterTimeValue(void* handle, uint32_t slave, uint16_t channel, double* time);
LUMO_API int32_t ECAT_DI_SetFilterValue(void* handle, uint32_t slave, uint32_t product, uint16_t channel,
                                        double time);
LUMO_API int32_t LUMO391_DI_SetFilterTimeValue(void* handle, uint32_t slave, uint16_t channel, double time);

// Whether an output goes to a safe state when the watchdog runs out, and to which: 0 or 1.
LUMO_API int32_t ECAT_DO_GetSafeEnabled(void* handle, uint32_t slave, uint32_t product, uint16_t channel,
                                        uint16_t* enabled);
LUMO_API int32_t LUMO391_DO_GetEnSafeState(void* handle, uint32_t slave, uint16_t channel, uint16_t* enabled);
LUMO_API int32_t ECAT_DO_SetSafeEnabled(void* handle, uint32_t slave, uint32_t product, uint16_t channel,
                                        uint16_t enabled);
LUMO_API int32_t LUMO391_DO_SetEnSafeState(void* handle, uint32_t slave, uint16_t channel, uint16_t enabled);
LUMO_API int32_t ECAT_DO_GetSafeValue(void* handle, uint32_t slave, uint32_t product, uint16_t channel,
                                      uint16_t* value);
LUMO_API int32_t LUMO391_DO_GetSafeStateValue(void* handle, uint32_t slave, uint16_t channel,
                                              uint16_t* value);
LUMO_API int32_t ECAT_DO_SetSafeValue(void* handle, uint32_t slave, uint32_t product, uint16_t channel,
                                      uint16_t value);
LUMO_API int32_t LUMO391_DO_SetSafeStateValue(void* handle, uint32_t slave, uint16_t channel, uint16_t value);

// The watchdog's time, as the slave controller counts it.
LUMO_API int32_t ECAT_DOAO_GetReflectTimeInterval(void* handle, uint32_t slave, uint32_t product,
                                                  uint16_t* time);
LUMO_API int32_t LUMO3KIO_DOAO_GetReflectTimeInterval(void* handle, uint32_t slave, uint16_t* time);
LUMO_API int32_t ECAT_DOAO_SetReflectTimeInterval(void* handle, uint32_t slave, uint32_t product,
                                                  uint16_t time);
LUMO_API int32_t LUMO3KIO_DOAO_SetReflectTimeInterval(void* handle, uint32_t slave, uint16_t time);

// The code of each analog channel.
LUMO_API int32_t ECAT_AIO_GetValues(void* handle, uint32_t slave, uint32_t product, uint16_t* codes);
LUMO_API int32_t LUMO322_AIO_GetValues(void* handle, uint32_t slave, uint16_t* codes);
LUMO_API int32_t LUMO334_AIO_GetValues(void* handle, uint32_t slave, uint16_t* codes);
LUMO_API int32_t LUMO334C_AIO_GetValues(void* handle, uint32_t slave, uint16_t* codes);
LUMO_API int32_t LUMO334V_AIO_GetValues(void* handle, uint32_t slave, uint16_t* codes);
LUMO_API int32_t LUMO334H_AIO_GetValues(void* handle, uint32_t slave, uint16_t* codes);
LUMO_API int32_t LUMO341_AIO_GetValues(void* handle, uint32_t slave, uint16_t* codes);
LUMO_API int32_t LUMO356_AIO_GetValues(void* handle, uint32_t slave, uint16_t* codes);

// The code of each analog channel, and the value that the module has scaled to an integer.
LUMO_API int32_t ECAT_AIO_GetScaleAndRawValues(void* handle, uint32_t slave, uint32_t product,
                                               int32_t* scaled, uint16_t* codes);
LUMO_API int32_t LUMO322_AIO_GetScaleAndRawValues(void* handle, uint32_t slave, int32_t* scaled,
                                                  uint16_t* codes);
LUMO_API int32_t LUMO341_AIO_GetScaleAndRawValues(void* handle, uint32_t slave, int32_t* scaled,
                                                  uint16_t* codes);

// Two voltages and a current.
LUMO_API int32_t ECAT_AIO_GetScaleValues(void* handle, uint32_t slave, uint32_t product, float* values);
LUMO_API int32_t LUMO308_AIO_GetScaleValues(void* handle, uint32_t slave, float* values);
LUMO_API int32_t LUMO317_AIO_GetScaleValues(void* handle, uint32_t slave, float* values);

// Sets one analog output.
LUMO_API int32_t ECAT_AO_SetValue(void* handle, uint32_t slave, uint32_t product, uint16_t channel,
                                  uint16_t code);
LUMO_API int32_t LUMO356_AO_SetValue(void* handle, uint32_t slave, uint16_t channel, uint16_t code);

// A channel's range, as a `LUMO300_...` code.
LUMO_API int32_t ECAT_AIO_GetRange(void* handle, uint32_t slave, uint32_t product, uint16_t channel,
                                   uint16_t* range);
LUMO_API int32_t LUMO322_AIO_GetRange(void* handle, uint32_t slave, uint16_t channel, uint16_t* range);
LUMO_API int32_t LUMO334_AIO_GetRange(void* handle, uint32_t slave, uint16_t channel, uint16_t* range);
LUMO_API int32_t LUMO334C_AIO_GetRange(void* handle, uint32_t slave, uint16_t channel, uint16_t* range);
LUMO_API int32_t LUMO334V_AIO_GetRange(void* handle, uint32_t slave, uint16_t channel, uint16_t* range);
LUMO_API int32_t LUMO334H_AIO_GetRange(void* handle, uint32_t slave, uint16_t channel, uint16_t* range);
LUMO_API int32_t LUMO341_AIO_GetRange(void* handle, uint32_t slave, uint16_t channel, uint16_t* range);
LUMO_API int32_t LUMO356_AIO_GetRange(void* handle, uint32_t slave, uint16_t channel, uint16_t* range);
LUMO_API int32_t ECAT_AIO_SetRange(void* handle, uint32_t slave, uint32_t product, uint16_t channel,
                                   uint16_t range);
LUMO_API int32_t LUMO322_AIO_SetRange(void* handle, uint32_t slave, uint16_t channel, uint16_t range);
LUMO_API int32_t LUMO334_AIO_SetRange(void* handle, uint32_t slave, uint16_t channel, uint16_t range);
LUMO_API int32_t LUMO334C_AIO_SetRange(void* handle, uint32_t slave, uint16_t channel, uint16_t range);
LUMO_API int32_t LUMO334V_AIO_SetRange(void* handle, uint32_t slave, uint16_t channel, uint16_t range);
LUMO_API int32_t LUMO334H_AIO_SetRange(void* handle, uint32_t slave, uint16_t channel, uint16_t range);
LUMO_API int32_t LUMO341_AIO_SetRange(void* handle, uint32_t slave, uint16_t channel, uint16_t range);
LUMO_API int32_t LUMO356_AIO_SetRange(void* handle, uint32_t slave, uint16_t channel, uint16_t range);

// Samples a second: 600 (LUMO322: 400), or 10 for anything less.
LUMO_API int32_t ECAT_AI_GetSamplingRate(void* handle, uint32_t slave, uint32_t product, uint32_t* rate);
LUMO_API int32_t LUMO322_AIO_GetSamplingRate(void* handle, uint32_t slave, uint32_t* rate);
LUMO_API int32_t LUMO334_AIO_GetSamplingRate(void* handle, uint32_t slave, uint32_t* rate);
LUMO_API int32_t LUMO334C_AIO_GetSamplingRate(void* handle, uint32_t slave, uint32_t* rate);
LUMO_API int32_t LUMO334V_AIO_GetSamplingRate(void* handle, uint32_t slave, uint32_t* rate);
LUMO_API int32_t LUMO341_AIO_GetSamplingRate(void* handle, uint32_t slave, uint32_t* rate);
LUMO_API int32_t ECAT_AI_SetSamplingRate(void* handle, uint32_t slave, uint32_t product, uint32_t rate);
LUMO_API int32_t LUMO322_AIO_SetSamplingRate(void* handle, uint32_t slave, uint32_t rate);
LUMO_API int32_t LUMO334_AIO_SetSamplingRate(void* handle, uint32_t slave, uint32_t rate);
LUMO_API int32_t LUMO334C_AIO_SetSamplingRate(void* handle, uint32_t slave, uint32_t rate);
LUMO_API int32_t LUMO334V_AIO_SetSamplingRate(void* handle, uint32_t slave, uint32_t rate);
LUMO_API int32_t LUMO341_AIO_SetSamplingRate(void* handle, uint32_t slave, uint32_t rate);

// A bit for each input whose sensor is open; 0 when the request fails.
LUMO_API int32_t ECAT_AI_GetBurnOutStatus(void* handle, uint32_t slave, uint32_t product, uint32_t* mask);
LUMO_API int32_t LUMO322_AIO_GetBurnOutStatus(void* handle, uint32_t slave, uint32_t* mask);
LUMO_API int32_t LUMO334C_AIO_GetBurnOutStatus(void* handle, uint32_t slave, uint32_t* mask);
LUMO_API int32_t LUMO341_AIO_GetBurnOutStatus(void* handle, uint32_t slave, uint32_t* mask);

// Whether a channel looks for that: 0 or 1.
LUMO_API int32_t ECAT_AI_GetBurnoutFunEnable(void* handle, uint32_t slave, uint32_t product, uint16_t channel,
                                             int32_t* enabled);
LUMO_API int32_t LUMO322_AIO_GetBurnoutFunEnable(void* handle, uint32_t slave, uint16_t channel,
                                                 int32_t* enabled);
LUMO_API int32_t LUMO334C_AIO_GetBurnoutFunEnable(void* handle, uint32_t slave, uint16_t channel,
                                                  int32_t* enabled);
LUMO_API int32_t LUMO341_AIO_GetBurnoutFunEnable(void* handle, uint32_t slave, uint16_t channel,
                                                 int32_t* enabled);
LUMO_API int32_t ECAT_AI_SetBurnoutFunEnable(void* handle, uint32_t slave, uint32_t product, uint16_t channel,
                                             int32_t enabled);
LUMO_API int32_t LUMO322_AIO_SetBurnoutFunEnable(void* handle, uint32_t slave, uint16_t channel,
                                                 int32_t enabled);
LUMO_API int32_t LUMO334C_AIO_SetBurnoutFunEnable(void* handle, uint32_t slave, uint16_t channel,
                                                  int32_t enabled);
LUMO_API int32_t LUMO341_AIO_SetBurnoutFunEnable(void* handle, uint32_t slave, uint16_t channel,
                                                 int32_t enabled);

// What it reads then: a `BurnoutValue_...`.
LUMO_API int32_t ECAT_AI_GetBurnoutValue(void* handle, uint32_t slave, uint32_t product, uint16_t channel,
                                         uint16_t* direction);
LUMO_API int32_t LUMO322_AIO_GetBurnoutValue(void* handle, uint32_t slave, uint16_t channel,
                                             uint16_t* direction);
LUMO_API int32_t LUMO334C_AIO_GetBurnoutValue(void* handle, uint32_t slave, uint16_t channel,
                                              uint16_t* direction);
LUMO_API int32_t LUMO341_AIO_GetBurnoutValue(void* handle, uint32_t slave, uint16_t channel,
                                             uint16_t* direction);
LUMO_API int32_t ECAT_AI_SetBurnoutValue(void* handle, uint32_t slave, uint32_t product, uint16_t channel,
                                         uint16_t direction);
LUMO_API int32_t LUMO322_AIO_SetBurnoutValue(void* handle, uint32_t slave, uint16_t channel,
                                             uint16_t direction);
LUMO_API int32_t LUMO334C_AIO_SetBurnoutValue(void* handle, uint32_t slave, uint16_t channel,
                                              uint16_t direction);
LUMO_API int32_t LUMO341_AIO_SetBurnoutValue(void* handle, uint32_t slave, uint16_t channel,
                                             uint16_t direction);

// The counts and the frequencies of both up/down counters.
LUMO_API int32_t ECAT_CTR_GetCounterValues(void* handle, uint32_t slave, uint32_t product, uint32_t* counts);
LUMO_API int32_t LUMO312_CTR_GetValues(void* handle, uint32_t slave, uint32_t* counts);
LUMO_API int32_t ECAT_CTR_GetFrequencyValues(void* handle, uint32_t slave, uint32_t product,
                                             uint32_t* frequencies);
LUMO_API int32_t LUMO312_CTR_GetFreqs(void* handle, uint32_t slave, uint32_t* frequencies);

// Sets a counter back. Gives up after a second, with the answer 0, when the module does not get ready.
LUMO_API int32_t ECAT_CTR_ResetCounter(void* handle, uint32_t slave, uint32_t product, uint16_t channel);
// The steps of that: the request, and the module's bits that tell it is done (0 when the read fails).
LUMO_API int32_t ECAT_CTR_SetCounterStatus(void* handle, uint32_t slave, uint32_t product, uint16_t channel,
                                           int32_t value);
LUMO_API int32_t LUMO312_CTR_SetCounterStatus(void* handle, uint32_t slave, uint16_t channel, int32_t value);
LUMO_API int32_t ECAT_CTR_GetAllCounterStatus(void* handle, uint32_t slave, uint32_t product, uint32_t* done);
LUMO_API int32_t LUMO312_CTR_GetAllCounterStatus(void* handle, uint32_t slave, uint32_t* done);
LUMO_API int32_t ECAT_CTR_GetCounterStatus(void* handle, uint32_t slave, uint32_t product, uint16_t channel,
                                           int32_t* done);

// `Mode_Encoder` or `Mode_BiDirection`.
LUMO_API int32_t ECAT_CTR_GetMode(void* handle, uint32_t slave, uint32_t product, uint16_t channel,
                                  uint16_t* mode);
LUMO_API int32_t LUMO312_CTR_GetMode(void* handle, uint32_t slave, uint16_t channel, uint16_t* mode);
LUMO_API int32_t ECAT_CTR_SetMode(void* handle, uint32_t slave, uint32_t product, uint16_t channel,
                                  uint16_t mode);
LUMO_API int32_t LUMO312_CTR_SetMode(void* handle, uint32_t slave, uint16_t channel, uint16_t mode);

// Whether the index pulse sets the counter back, and whether it is armed: 0 or 1.
LUMO_API int32_t ECAT_CTR_GetZLatchResetEnabled(void* handle, uint32_t slave, uint32_t product,
                                                uint16_t channel, uint16_t* enabled);
LUMO_API int32_t LUMO312_CTR_GetZLatchReset(void* handle, uint32_t slave, uint16_t channel,
                                            uint16_t* enabled);
LUMO_API int32_t ECAT_CTR_SetZLatchResetEnabled(void* handle, uint32_t slave, uint32_t product,
                                                uint16_t channel, uint16_t enabled);
LUMO_API int32_t LUMO312_CTR_SetZLatchReset(void* handle, uint32_t slave, uint16_t channel, uint16_t enabled);
LUMO_API int32_t ECAT_CTR_SetZLatchStatus(void* handle, uint32_t slave, uint32_t product, uint16_t channel,
                                          uint16_t armed);
LUMO_API int32_t LUMO312_CTR_SetZLatchStatus(void* handle, uint32_t slave, uint16_t channel, uint16_t armed);

// The noise filter. A write limits `time` to 0.0003 to 0.0384, and the module takes the step at or below it.
LUMO_API int32_t ECAT_CTR_GetFilterSetting(void* handle, uint32_t slave, uint32_t product, uint16_t channel,
                                           bool* enabled, double* time);
LUMO_API int32_t LUMO312_CTR_GetNosFilterSetting(void* handle, uint32_t slave, uint16_t channel,
                                                 bool* enabled, double* time);
LUMO_API int32_t ECAT_CTR_SetFilterSetting(void* handle, uint32_t slave, uint32_t product, uint16_t channel,
                                           bool enabled, double* time);
LUMO_API int32_t LUMO312_CTR_SetNosFilterSetting(void* handle, uint32_t slave, uint16_t channel,
                                                 uint8_t enabled, double* time);

// The version of the encoder's microcontroller.
LUMO_API int32_t ECAT_GetEncoderFirmware(void* handle, uint32_t slave, uint32_t product, uint8_t* version);
LUMO_API int32_t LUMO312_CTR_GetEncoderFirmware(void* handle, uint32_t slave, uint8_t* version);

// ---------------------------------------------------------------------------------------------
// The absolute encoder. `product` is not used, and a channel other than 0 answers `ErrorFuncNotSpted`. A read
// of a setting that fails puts out what the code 0 stands for.

// The position and the status byte. `ErrorDeviceCommunicationFailed`: one of the error bits 0 to 2 is set.
LUMO_API int32_t LUMO327_CTR_GetValues(void* handle, uint32_t slave, uint32_t* value, uint32_t* status);
// The position at the last edge of the latch input.
LUMO_API int32_t LUMO327_CTR_GetAbsLatchValue(void* handle, uint32_t slave, uint32_t product,
                                              uint16_t channel, uint32_t* value);
// `RisingEdge` or `FallingEdge`.
LUMO_API int32_t LUMO327_CTR_GetAbsLatchSignalEdge(void* handle, uint32_t slave, uint32_t product,
                                                   uint16_t channel, uint32_t* value);
LUMO_API int32_t LUMO327_CTR_SetAbsLatchSignalEdge(void* handle, uint32_t slave, uint32_t product,
                                                   uint16_t channel, uint32_t value);
// 0 is off; else as the filter of the up/down counters.
LUMO_API int32_t LUMO327_CTR_GetAbsNoiseFilter(void* handle, uint32_t slave, uint32_t product,
                                               uint16_t channel, double* time);
LUMO_API int32_t LUMO327_CTR_SetAbsNoiseFilter(void* handle, uint32_t slave, uint32_t product,
                                               uint16_t channel, double time);
// A `CodingType` and a `Baudrate`.
LUMO_API int32_t LUMO327_CTR_GetAbsCodingType(void* handle, uint32_t slave, uint32_t product,
                                              uint16_t channel, uint32_t* value);
LUMO_API int32_t LUMO327_CTR_SetAbsCodingType(void* handle, uint32_t slave, uint32_t product,
                                              uint16_t channel, uint32_t value);
LUMO_API int32_t LUMO327_CTR_GetAbsBaudrate(void* handle, uint32_t slave, uint32_t product, uint16_t channel,
                                            uint32_t* value);
LUMO_API int32_t LUMO327_CTR_SetAbsBaudrate(void* handle, uint32_t slave, uint32_t product, uint16_t channel,
                                            uint32_t value);
// The two comparators. Enabling one, with 1, disables the other.
LUMO_API int32_t LUMO327_CTR_GetAbsCompareValue0(void* handle, uint32_t slave, uint32_t product,
                                                 uint16_t channel, uint32_t* value);
LUMO_API int32_t LUMO327_CTR_SetAbsCompareValue0(void* handle, uint32_t slave, uint32_t product,
                                                 uint16_t channel, uint32_t value);
LUMO_API int32_t LUMO327_CTR_GetAbsCompareValue1(void* handle, uint32_t slave, uint32_t product,
                                                 uint16_t channel, uint32_t* value);
LUMO_API int32_t LUMO327_CTR_SetAbsCompareValue1(void* handle, uint32_t slave, uint32_t product,
                                                 uint16_t channel, uint32_t value);
LUMO_API int32_t LUMO327_CTR_GetAbsCompareEnable0(void* handle, uint32_t slave, uint32_t product,
                                                  uint16_t channel, uint32_t* value);
LUMO_API int32_t LUMO327_CTR_SetAbsCompareEnable0(void* handle, uint32_t slave, uint32_t product,
                                                  uint16_t channel, uint32_t value);
LUMO_API int32_t LUMO327_CTR_GetAbsCompareEnable1(void* handle, uint32_t slave, uint32_t product,
                                                  uint16_t channel, uint32_t* value);
LUMO_API int32_t LUMO327_CTR_SetAbsCompareEnable1(void* handle, uint32_t slave, uint32_t product,
                                                  uint16_t channel, uint32_t value);
// What they put out: `PositivePulse` or `NegativePulse`.
LUMO_API int32_t LUMO327_CTR_GetAbsOutSignal(void* handle, uint32_t slave, uint32_t product, uint16_t channel,
                                             uint32_t* value);
LUMO_API int32_t LUMO327_CTR_SetAbsOutSignal(void* handle, uint32_t slave, uint32_t product, uint16_t channel,
                                             uint32_t value);

#endif
