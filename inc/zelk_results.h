// Result codes. 0xA...: a warning; done, with a reservation. 0xE...: an error; not done.
// `KvxEnumToString` has a text for each.
#ifndef ZELK_RESULTS_H
#define ZELK_RESULTS_H

#include "zelk_types.h"

#define ZEL_CODE(value) ((int32_t)(value##u))

ZEL_ENUM(ErrorCode){
    Success = 0,                                       // the operation succeeded
    WarningIntrNotAvailable = ZEL_CODE(0xA0000000),    // interrupt not available
    WarningParamOutOfRange = ZEL_CODE(0xA0000001),     // an argument was out of range
    WarningPropValueOutOfRange = ZEL_CODE(0xA0000002), // a property value was out of range
    WarningPropValueNotSpted = ZEL_CODE(0xA0000003),   // a property value is not supported
    WarningPropValueConflict = ZEL_CODE(0xA0000004),   // a property value conflicts with another setting
    WarningVrgOfGroupNotSame = ZEL_CODE(0xA0000005),   // the channels of a group have different value ranges
    WarningPropPartialFailed = ZEL_CODE(0xA0000006),   // part of a set of property writes failed
    WarningFuncStopped = ZEL_CODE(0xA0000007),         // the function has stopped
    WarningFuncTimeout = ZEL_CODE(0xA0000008),         // the function timed out
    WarningCacheOverflow = ZEL_CODE(0xA0000009),       // a data cache overflowed
    WarningBurnout = ZEL_CODE(0xA000000A),             // burn-out detected on a channel
    WarningRecordEnd = ZEL_CODE(0xA000000B),           // the end of a record was reached
    WarningProfileNotValid = ZEL_CODE(0xA000000C),     // a profile is not valid
    WarningFileMismatch = ZEL_CODE(0xA000000D),        // a file does not match the device
    ErrorHandleNotValid = ZEL_CODE(0xE0000000),        // null or wrong handle or object
    ErrorParamOutOfRange = ZEL_CODE(0xE0000001),       // an argument is out of range
    ErrorParamNotSpted = ZEL_CODE(
        0xE0000002), // an argument value is not supported (also: a key that a lookup table does not hold)
    ErrorParamFmtUnexpted = ZEL_CODE(0xE0000003),    // an argument has an unexpected format
    ErrorMemoryNotEnough = ZEL_CODE(0xE0000004),     // memory exhausted
    ErrorBufferIsNull = ZEL_CODE(0xE0000005),        // a required buffer pointer is null
    ErrorBufferTooSmall = ZEL_CODE(0xE0000006),      // a buffer is too small; where the operation has a size
                                                     // argument, the needed size is returned in it
    ErrorDataLenExceedLimit = ZEL_CODE(0xE0000007),  // a data length exceeds its limit
    ErrorFuncNotSpted = ZEL_CODE(0xE0000008),        // the operation is not offered (also: by a digital or
                                                     // counter control not bound to a device)
    ErrorEventNotSpted = ZEL_CODE(0xE0000009),       // the event is not supported
    ErrorPropNotSpted = ZEL_CODE(0xE000000A),        // the property is not supported (also: no stored value)
    ErrorPropReadOnly = ZEL_CODE(0xE000000B),        // the property is read-only
    ErrorPropValueConflict = ZEL_CODE(0xE000000C),   // a property value conflicts with another setting
    ErrorPropValueOutOfRange = ZEL_CODE(0xE000000D), // a property value is out of range
    ErrorPropValueNotSpted = ZEL_CODE(0xE000000E),   // a property value is not supported
    ErrorPrivilegeNotHeld = ZEL_CODE(0xE000000F),    // a write on a device or module opened for reading
    ErrorPrivilegeNotAvailable =
        ZEL_CODE(0xE0000010), // the access cannot be obtained (a device node that cannot be opened)
    ErrorDriverNotFound = ZEL_CODE(0xE0000011),    // the driver cannot be found or loaded
    ErrorDriverVerMismatch = ZEL_CODE(0xE0000012), // the driver or kernel side does not match (wrong plug-in
                                                   // entry, wrong kernel-shared block size)
    ErrorDriverCountExceedLimit = ZEL_CODE(0xE0000013), // a count limit was reached (no free device number)
    ErrorDeviceNotOpened = ZEL_CODE(0xE0000014),        // the device is not opened
    ErrorDeviceNotExist =
        ZEL_CODE(0xE0000015), // the device does not exist (no device-table row or device node)
    ErrorDeviceUnrecognized = ZEL_CODE(0xE0000016), // the device is not recognised
    ErrorConfigDataLost = ZEL_CODE(0xE0000017),     // configuration data could not be stored or is lost
    ErrorFuncNotInited =
        ZEL_CODE(0xE0000018),             // the function is not initialised (a control not bound to a device)
    ErrorFuncBusy = ZEL_CODE(0xE0000019), // the function is busy (running)
    ErrorIntrNotAvailable = ZEL_CODE(0xE000001A),  // interrupt not available
    ErrorDmaNotAvailable = ZEL_CODE(0xE000001B),   // DMA not available
    ErrorDeviceIoTimeOut = ZEL_CODE(0xE000001C),   // device I/O timed out
    ErrorSignatureNotMatch = ZEL_CODE(0xE000001D), // a signature does not match
    ErrorFuncConflictWithBfdAi =
        ZEL_CODE(0xE000001E), // the function conflicts with running buffered analog input
    ErrorVrgNotAvailableInSeMode =
        ZEL_CODE(0xE000001F), // the value range is not available in single-ended mode
    ErrorVrgNotAvailableIn50ohmMode = ZEL_CODE(0xE0000020), // the value range is not available in 50-ohm mode
    ErrorCouplingNotAvailableIn50ohmMode =
        ZEL_CODE(0xE0000021), // the coupling is not available in 50-ohm mode
    ErrorCouplingNotAvailableInIEPEMode = ZEL_CODE(0xE0000022), // the coupling is not available in IEPE mode
    ErrorDeviceCommunicationFailed = ZEL_CODE(0xE0000023),      // communication with the device failed
    ErrorFixNumberConflict =
        ZEL_CODE(0xE0000024), // a fixed device number (board id) is already taken by an active device
    ErrorTrigSrcConflict = ZEL_CODE(0xE0000025),     // trigger sources conflict
    ErrorPropAllFailed = ZEL_CODE(0xE0000026),       // all of a set of property writes failed
    ErrorDeviceNotFusionable = ZEL_CODE(0xE0000027), // the devices cannot be fused
    ErrorFileOpenFailed = ZEL_CODE(0xE0000028),      // a file cannot be opened
    ErrorNotCompatible = ZEL_CODE(0xE0000029),       // not compatible
    ErrorUndefined = ZEL_CODE(0xE000FFFF),           // undefined error
};

// True for errors, false for `Success` and for warnings.
#define ZelFailed(code) ((uint32_t)(code) >= 0xC0000000u)

#endif
