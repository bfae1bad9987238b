// What all controls share: how they are made, bound to a device and listened to, and the arrays that they
// hand out.
#ifndef ZELK_CONTROL_H
#define ZELK_CONTROL_H

#include "zelk_events.h"
#include "zelk_records.h"
#include "zelk_results.h"

// Objects are known by their address alone. A control of any kind is a `DaqCtrlBaseImpl`. With null for its
// object a function does nothing, and answers `ErrorHandleNotValid`, 0 or null.
typedef struct DaqCtrlBaseImpl DaqCtrlBaseImpl;
typedef struct DeviceCtrlImpl DeviceCtrlImpl;
typedef struct NosFltChannelImpl NosFltChannelImpl;
typedef struct XArray XArray;

// What `TDaqCtrlBase_Create` can make.
ZEL_ENUM(ControlKindBit){
    CtrlInstantAi = 0x1,      CtrlBufferedAi = 0x2,         CtrlWaveformAi = 0x4,
    CtrlInstantAo = 0x8,      CtrlBufferedAo = 0x10,        CtrlInstantDi = 0x20,
    CtrlInstantDo = 0x40,     CtrlEventCounter = 0x80,      CtrlFreqMeter = 0x100,
    CtrlOneShot = 0x200,      CtrlTimerPulse = 0x400,       CtrlPwMeter = 0x800,
    CtrlPwModulator = 0x1000, CtrlUdCounter = 0x2000,       CtrlBfdEventCounter = 0x4000,
    CtrlBfdPwMeter = 0x8000,  CtrlBfdPwModulator = 0x10000, CtrlBfdUdCounter = 0x20000,
    CtrlBufferedDi = 0x80000, CtrlBufferedDo = 0x100000,    CtrlCalibration = 0x200000,
    CtrlFirmware = 0x400000,  CtrlAbsCounter = 0x800000,
};

// ---------------------------------------------------------------------------------------------
// Arrays
//
// An array of numbers or records is a copy for the caller, who frees it with `TArray_Dispose`. An array of
// objects belongs to its control. Where the device has nothing to list, an array is empty; it is null only
// where its function says so, or when memory has run out.

// Does nothing to an array that belongs to a control, so it is right for every array.
ZEL_API void TArray_Dispose(XArray* array);
ZEL_API int32_t TArray_getLength(XArray* array);

// The address of an element, or null for an index that the array doesn't have. Of an array of objects that is
// the object itself. Numbers and records stand side by side, as in a C array.
ZEL_API void* TArray_getItem(XArray* array, int32_t index);

// ---------------------------------------------------------------------------------------------
// Controls

// `kind` is one `ControlKindBit`; null for any other value. The control is `Uninited`.
ZEL_API DaqCtrlBaseImpl* TDaqCtrlBase_Create(uint32_t kind);

// Does what `Cleanup` does, removes the handlers and frees the control with all its objects.
ZEL_API void TDaqCtrlBase_Dispose(DaqCtrlBaseImpl* control);

// Stops what the control runs, ends the calls that wait in it, waits for its running handlers and lets go of
// the device. The control is `Uninited` and keeps its handlers. Its channels, ports and other objects that
// stand in arrays are gone.
ZEL_API void TDaqCtrlBase_Cleanup(DaqCtrlBaseImpl* control);

// Does what `Cleanup` does, then opens the device and binds the control to one of its modules; the control is
// `Idle`. `ErrorDeviceNotExist` for an unknown device, `ErrorFuncNotSpted` when the module is missing or
// can't serve this kind of control. After a failure the control is `Uninited`.
ZEL_API ErrorCode TDaqCtrlBase_setSelectedDevice(DaqCtrlBaseImpl* control, const DeviceInformation* device);

// Without a device the number is -1 and the description "No Device".
ZEL_API void TDaqCtrlBase_getSelectedDevice(DaqCtrlBaseImpl* control, DeviceInformation* device);

// A `DeviceTreeNode` for each present device that can serve this kind of control. Opens each for a moment.
ZEL_API XArray* TDaqCtrlBase_getSupportedDevices(DaqCtrlBaseImpl* control);
ZEL_API XArray* TDaqCtrlBase_getSupportedModes(DaqCtrlBaseImpl* control); // of `AccessMode`

// Also notices that a run has ended by itself.
ZEL_API ControlState TDaqCtrlBase_getState(DaqCtrlBaseImpl* control);

// The control's device. It belongs to the control and is never null.
ZEL_API DeviceCtrlImpl* TDaqCtrlBase_getDevice(DaqCtrlBaseImpl* control);

// The control's module, as a handle for the functions of kvx_functions.h and for `KvxPropertyRead` and its
// like. It is valid while the control has its device.
ZEL_API void* TDaqCtrlBase_getModule(DaqCtrlBaseImpl* control);

// Writes the settings that an XML file holds for the control's module; not while the control runs.
// `WarningProfileNotValid`: the file can't be read or has nothing for the module, and nothing was written.
// `WarningPropPartialFailed` and `ErrorPropAllFailed`: some or all settings were refused.
ZEL_API ErrorCode TDaqCtrlBase_LoadProfile(DaqCtrlBaseImpl* control, const wchar_t* fileName);

// Handlers can be added in any state, and are called in that order with the control as `sender`. Each kind of
// control says which events it has; all have those of `TDeviceCtrl_addEventHandler`, and ignore any other.
// A handler is not added again with the same `user`, nor with a null one.
ZEL_API void TDaqCtrlBase_addEventHandler(DaqCtrlBaseImpl* control, EventId event, ZelEventHandler handler,
                                          void* user);

// A null `user` stands for any, of which one is removed. A call of the handler that has begun may still run
// when this returns, or this waits for it: hold no lock that the handler wants.
ZEL_API void TDaqCtrlBase_removeEventHandler(DaqCtrlBaseImpl* control, EventId event, ZelEventHandler handler,
                                             void* user);

// ---------------------------------------------------------------------------------------------
// The noise filter of one digital input or counter

ZEL_API int32_t TNosFltChannel_getChannel(NosFltChannelImpl* channel);
ZEL_API ZelFlag TNosFltChannel_getEnabled(NosFltChannelImpl* channel);
ZEL_API ErrorCode TNosFltChannel_setEnabled(NosFltChannelImpl* channel, uint8_t enabled);

#endif
