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
    fprintf(stderr, "%s: %ls (%08X)\n", action, text, (unsigned)result);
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

// A control of this kind on the device, or the end of the program with a list of the devices that would do.
static inline DaqCtrlBaseImpl* openControl(ControlKindBit kind, const char* description)
{
    DeviceInformation device = {
        .DeviceNumber = -1, .DeviceMode = ModeWrite, .ModuleIndex = 0, .Description = L""};
    setlocale(LC_CTYPE, ""); // that of the description, and of what is printed
    mbstowcs(device.Description, description, MAX_DEVICE_DESC_LEN - 1);
    DaqCtrlBaseImpl* control = TDaqCtrlBase_Create(kind);
    const ErrorCode result = TDaqCtrlBase_setSelectedDevice(control, &device);
    if (!ZelFailed(result)) {
        return control;
    }
    report(result, description);
    XArray* devices = TDaqCtrlBase_getSupportedDevices(control);
    fprintf(stderr, "Devices for this program:%s\n", TArray_getLength(devices) == 0 ? " none" : "");
    for (int32_t i = 0; i < TArray_getLength(devices); i++) {
        fprintf(stderr, "    %ls\n", ((DeviceTreeNode*)TArray_getItem(devices, i))->Description);
    }
    exit(1);
}

#endif
