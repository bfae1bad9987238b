// What the examples share, in C and C++: checking results, and opening a device by its description.
#ifndef EXAMPLE_H
#define EXAMPLE_H

#include <locale.h>
#include <stdio.h>
#include <stdlib.h>

#include "zelkctrl.h"

static inline void report(ErrorCode result, const char* action)
{
    wchar_t text[128] = L"";
    KvxEnumToString(L"ErrorCode", result, sizeof text / sizeof *text, text);
    fprintf(stderr, "%s: %ls (%08X)\n", action, *text ? text : L"The configuration database can't be read",
            (unsigned)result);
}

// Ends the program after an error. A warning tells that the device did what it was asked in another way.
static inline void check(ErrorCode result, const char* action)
{
    if (result != Success) {
        report(result, action);
    }
    if (ZelFailed(result)) {
        exit(1);
    }
}

static inline ErrorCode selectDevice(DaqCtrlBaseImpl* control, const char* description)
{
    DeviceInformation device = {
        .DeviceNumber = -1, .DeviceMode = ModeWrite, .ModuleIndex = 0, .Description = L""};
    setlocale(LC_CTYPE, ""); // that of the description, and of what is printed
    mbstowcs(device.Description, description, MAX_DEVICE_DESC_LEN - 1);
    return TDaqCtrlBase_setSelectedDevice(control, &device);
}

// Whether the device is there, and has nothing for a control of this kind.
static inline int lacks(ControlKindBit kind, const char* description)
{
    DaqCtrlBaseImpl* control = TDaqCtrlBase_Create(kind);
    const ErrorCode result = selectDevice(control, description);
    TDaqCtrlBase_Dispose(control);
    return result == ErrorFuncNotSpted;
}

static inline const char* functionOf(ControlKindBit kind)
{
    switch (kind) {
    case CtrlInstantAi:
    case CtrlWaveformAi:
        return "analog inputs";
    case CtrlInstantAo:
    case CtrlBufferedAo:
        return "analog outputs";
    case CtrlInstantDi:
        return "digital inputs";
    case CtrlInstantDo:
        return "digital outputs";
    case CtrlCalibration:
        return "calibration";
    case CtrlFirmware:
        return "firmware";
    default:
        return "counters";
    }
}

// A control of this kind on the device, or the end of the program with a list of the devices that would do.
static inline DaqCtrlBaseImpl* openControl(ControlKindBit kind, const char* description)
{
    DaqCtrlBaseImpl* control = TDaqCtrlBase_Create(kind);
    const ErrorCode result = selectDevice(control, description);
    if (!ZelFailed(result)) {
        return control;
    }
    if (result == ErrorFuncNotSpted) {
        fprintf(stderr, "%s has no %s that this program can use.\n", description, functionOf(kind));
    } else {
        report(result, description);
    }
    XArray* devices = TDaqCtrlBase_getSupportedDevices(control);
    fprintf(stderr, "Devices for this program:%s\n", TArray_getLength(devices) == 0 ? " none" : "");
    for (int32_t i = 0; i < TArray_getLength(devices); i++) {
        fprintf(stderr, "    %ls\n", ((DeviceTreeNode*)TArray_getItem(devices, i))->Description);
    }
    exit(1);
}

// The unit of an analog channel's values. Ranges that are named in millivolts give volts too.
static inline const char* unitOf(ValueRange range)
{
    int32_t unit = UnitVolt;
    KvxGetValueRangeInformation(range, 0, NULL, NULL, &unit);
    switch (unit) {
    case UnitAmpere:
        return "A";
    case UnitMilliampere:
        return "mA";
    case UnitCelsius:
        return "°C";
    case UnitNone:
        return "";
    default:
        return "V";
    }
}

#endif
