// Devices as a whole: finding them, what they say of themselves, their signals, and fused devices. Also the
// texts of numbers, and the properties behind all settings.
#ifndef ZELK_DEVICE_H
#define ZELK_DEVICE_H

#include "property_id.h"
#include "zelk_control.h"
#include "zelk_ranges.h"

// ---------------------------------------------------------------------------------------------
// Finding devices

// A `DeviceTreeNode` for each device that is present and can be opened for reading.
ZEL_API XArray* TDeviceCtrl_getInstalledDevices(void);

// The device at place `index` of the device table, present or not. `description` has room for
// `MAX_DEVICE_DESC_LEN` characters; it and `reserved` may be null. Past the last device the number is -1 and
// the answer `ErrorDeviceNotExist`.
ZEL_API ErrorCode KvxDeviceGetLinkageInfo(int32_t unused, int32_t index, int32_t* deviceNumber,
                                          wchar_t* description, int32_t* reserved);

// ---------------------------------------------------------------------------------------------
// The device control
//
// Every control has one (`TDaqCtrlBase_getDevice`), and a program can make its own. The `length` of a text is
// the room in characters, terminator included.

// Opens a device as `DeviceInformation` names it; the description may be null. Null on failure.
ZEL_API DeviceCtrlImpl* TDeviceCtrl_Create(int32_t deviceNumber, const wchar_t* description, AccessMode mode);

// Does nothing to the device control of another control.
ZEL_API void TDeviceCtrl_Dispose(DeviceCtrlImpl* device);

// For `EvtPropertyChanged`, and for `EvtDeviceRemoved` and `EvtDeviceReconnected` of devices that can be
// unplugged. Handlers get the device control as `sender`, and `DeviceEventArgs`.
ZEL_API void TDeviceCtrl_addEventHandler(DeviceCtrlImpl* device, EventId event, ZelEventHandler handler,
                                         void* user);
ZEL_API void TDeviceCtrl_removeEventHandler(DeviceCtrlImpl* device, EventId event, ZelEventHandler handler,
                                            void* user);
ZEL_API XArray* TDeviceCtrl_getSupportedEvents(DeviceCtrlImpl* device); // of `EventId`, or null

// The device as a handle for the functions of kvx_functions.h, and for `KvxPropertyRead` and its like.
ZEL_API void* TDeviceCtrl_getDevice(DeviceCtrlImpl* device);

// A device that is open for reading takes over the settings that a writer has made since.
ZEL_API ErrorCode TDeviceCtrl_Refresh(DeviceCtrlImpl* device);

ZEL_API int32_t TDeviceCtrl_getDeviceNumber(DeviceCtrlImpl* device); // -1 without a device
ZEL_API AccessMode TDeviceCtrl_getAccessMode(DeviceCtrlImpl* device);
ZEL_API int32_t TDeviceCtrl_getProductId(DeviceCtrlImpl* device); // a `ProductId`
ZEL_API ErrorCode TDeviceCtrl_getLocation(DeviceCtrlImpl* device, int32_t length, wchar_t* text);
ZEL_API ZelFlag TDeviceCtrl_getHotResetPreventable(DeviceCtrlImpl* device);

// The versions of the hardware, the kernel driver and the plug-in.
ZEL_API ErrorCode TDeviceCtrl_getBoardVersion(DeviceCtrlImpl* device, int32_t length, wchar_t* text);
ZEL_API ErrorCode TDeviceCtrl_getDriverVersion(DeviceCtrlImpl* device, int32_t length, wchar_t* text);
ZEL_API ErrorCode TDeviceCtrl_getDllVersion(DeviceCtrlImpl* device, int32_t length, wchar_t* text);

// The `ControlKindBit`s of the controls that the device can serve, but never `CtrlBufferedAi` and
// `CtrlAbsCounter`.
ZEL_API int32_t TDeviceCtrl_getSupportedScenarios(DeviceCtrlImpl* device);

// Description, board id and terminal board are also stored in the device table, and so outlast the program. A
// description gets "-" for each "/". It stays with the number of the device's node; but a number behind
// "BID#" in it becomes the device's board id whenever the device comes.
ZEL_API ErrorCode TDeviceCtrl_getDescription(DeviceCtrlImpl* device, int32_t length, wchar_t* text);
ZEL_API ErrorCode TDeviceCtrl_setDescription(DeviceCtrlImpl* device, int32_t length, const wchar_t* text);
ZEL_API int32_t TDeviceCtrl_getBoardId(DeviceCtrlImpl* device);
ZEL_API ErrorCode TDeviceCtrl_setBoardId(DeviceCtrlImpl* device, int32_t boardId);
ZEL_API TerminalBoard TDeviceCtrl_getTerminalBoard(DeviceCtrlImpl* device);
ZEL_API ErrorCode TDeviceCtrl_setTerminalBoard(DeviceCtrlImpl* device, TerminalBoard board);

ZEL_API XArray* TDeviceCtrl_getSupportedTerminalBoard(DeviceCtrlImpl* device); // of `TerminalBoard`, or null
ZEL_API XArray* TDeviceCtrl_getBaseAddresses(DeviceCtrlImpl* device);          // of `int64_t`, or null
ZEL_API XArray* TDeviceCtrl_getInterrupts(DeviceCtrlImpl* device);             // of `int32_t`, or null

// Makes the device show where it is.
ZEL_API ErrorCode TDeviceCtrl_setLocateEnabled(DeviceCtrlImpl* device, int32_t enabled);

// Settings that only some devices have, by name. When the host falls silent, the watchdog of a digital KODA
// module or an RV-862 puts the lines of "HwSpec.Wdt.DoEnabled" into the levels of "HwSpec.Wdt.DoPattern".
// Both have a byte for each port, on an RV-862 three. "HwSpec.Wdt.Time" is a `uint32_t` in the module's own
// unit. The byte "HwSpec.Wdt.Flag" tells that it has happened; any write clears it. Sizes are in bytes: for
// the getter the room on entry, and the value's size on return.
ZEL_API ErrorCode TDeviceCtrl_getHwSpecific(DeviceCtrlImpl* device, const wchar_t* name, uint32_t* size,
                                            void* buffer);
ZEL_API ErrorCode TDeviceCtrl_setHwSpecific(DeviceCtrlImpl* device, const wchar_t* name, uint32_t size,
                                            const void* buffer);

// A small memory on the device for a program's own data, kept under a signature of the program's choice.
// Lengths are in bytes. The KX-615, the KX-981 and the cards of the plug-in zelkxdioh can't read it back.
ZEL_API int32_t TDeviceCtrl_getPrivateRegionLength(DeviceCtrlImpl* device);
ZEL_API ErrorCode TDeviceCtrl_ReadPrivateRegion(DeviceCtrlImpl* device, uint32_t signature, uint32_t length,
                                                uint8_t* data);
ZEL_API ErrorCode TDeviceCtrl_WritePrivateRegion(DeviceCtrlImpl* device, uint32_t signature, uint32_t length,
                                                 uint8_t* data);

// `length` bytes at `offset` from the base address with the index `space`. Only plug-ins of the older
// interface offer this.
ZEL_API ErrorCode TDeviceCtrl_ReadRegister(DeviceCtrlImpl* device, uint32_t space, uint32_t offset,
                                           uint32_t length, void* data);
ZEL_API ErrorCode TDeviceCtrl_WriteRegister(DeviceCtrlImpl* device, uint32_t space, uint32_t offset,
                                            uint32_t length, void* data);

// Ties the device's time-stamp counter to the host's monotonic clock anew.
ZEL_API ErrorCode TDeviceCtrl_SynchronizeTimebase(DeviceCtrlImpl* device);

// Turns seconds since that counter's origin, which the driver chooses, into seconds of the host's clock. A
// KL-980U-BE has no counter: its origin is the last `SynchronizeTimebase`. Where that is refused, the
// answer is `relativeTime`.
ZEL_API double TDeviceCtrl_CalculateAbsoluteTime(DeviceCtrlImpl* device, double relativeTime);

// ---------------------------------------------------------------------------------------------
// Signals that a device routes
//
// The arrays hold `SignalDrop`, and are null where the device has nothing to list.

// Lines that can be inputs or outputs. `directions` has an element for each, which goes to the kernel driver
// as it is.
ZEL_API XArray* TDeviceCtrl_getProgrammableSignals(DeviceCtrlImpl* device);
ZEL_API ErrorCode TDeviceCtrl_getProgrammableSignalsDirection(DeviceCtrlImpl* device, int32_t count,
                                                              int32_t* directions);
ZEL_API ErrorCode TDeviceCtrl_setProgrammableSignalsDirection(DeviceCtrlImpl* device, int32_t count,
                                                              const int32_t* directions);

// Endpoints inside the device, each of which takes its signal from one of its sources.
ZEL_API XArray* TDeviceCtrl_getRtSignalEndpoints(DeviceCtrlImpl* device);
ZEL_API XArray* TDeviceCtrl_getRtEndpointXSupportedSources(DeviceCtrlImpl* device, SignalDrop endpoint);
ZEL_API SignalDrop TDeviceCtrl_getRtEndpointXSource(DeviceCtrlImpl* device, SignalDrop endpoint);
ZEL_API ErrorCode TDeviceCtrl_setRtEndpointXSource(DeviceCtrlImpl* device, SignalDrop endpoint,
                                                   SignalDrop source);

// The milliseconds for which a signal has to be steady to pass from module to module of a chassis.
ZEL_API double TDeviceCtrl_getSignalNoiseFilterBlockTime(DeviceCtrlImpl* device);
ZEL_API ErrorCode TDeviceCtrl_setSignalNoiseFilterBlockTime(DeviceCtrlImpl* device, double time);

// ---------------------------------------------------------------------------------------------
// Fused devices
//
// Modules of the modular USB line can work as one device, which has a number and a row in the device table of
// its own. Children are named by their device numbers. Close all controls of a fused device before its
// children change: they would go on with the old ones, and so would those that are opened beside them.

// The `ProductId`s of the fused devices that this one can be a child of. Null where there are none.
ZEL_API XArray* TDeviceCtrl_getSupportedFusionTypes(DeviceCtrlImpl* device);

ZEL_API ErrorCode KvxFusionDeviceCreate(uint32_t count, const int32_t* children, int32_t* fusedDevice);
ZEL_API ErrorCode KvxFusionDeviceAddChildren(int32_t fusedDevice, uint32_t count, const int32_t* children);

// The fused device goes with its last child.
ZEL_API ErrorCode KvxFusionDeviceDeleteChildren(int32_t fusedDevice, uint32_t count, const int32_t* children);

// `count` is the room in `children` on entry, and the number of children on return.
ZEL_API ErrorCode KvxFusionDeviceGetChildren(int32_t fusedDevice, int32_t* count, int32_t* children);

// ---------------------------------------------------------------------------------------------
// Texts and units

// The text of a number. The categories are L"ErrorCode", L"SignalDrop", L"ValueRange", L"ActiveSignal",
// L"BurnoutRetType", L"CodingType", L"CountingType" and L"OutSignalType". `length` is the room in characters.
// `ErrorParamNotSpted` for a number, or a text, that the category doesn't have.
ZEL_API ErrorCode KvxEnumToString(const wchar_t* category, int32_t value, uint32_t length, wchar_t* text);
ZEL_API ErrorCode KvxStringToEnum(const wchar_t* category, const wchar_t* text, int32_t* value);

// `size` is the room of `text` in bytes, and each output may be null. `unit` receives a `ValueUnit`,
// `connectionClass` a `SignalClass`.
ZEL_API ErrorCode KvxGetValueRangeInformation(ValueRange type, uint32_t size, wchar_t* text,
                                              MathInterval* range, int32_t* unit);
ZEL_API ErrorCode KvxGetSignalConnectionInformation(SignalDrop signal, uint32_t size, wchar_t* text,
                                                    int32_t* connectionClass);

// `scale` is a `TemperatureScale`; any other number counts as Celsius.
ZEL_API double KvxTranslateTemperatureScale(int32_t scale, double celsius);

// ---------------------------------------------------------------------------------------------
// Properties and events of any handle
//
// A handle is one of kvx_functions.h, or what `TDeviceCtrl_getDevice` and `TDaqCtrlBase_getModule` give.
// Sizes and lengths are in bytes.

// `length` receives the size of the whole value, also without a buffer; 0 if the property is not supported.
// `attribute` receives `PropertyAttribute` bits. Both may be null.
ZEL_API ErrorCode KvxPropertyRead(void* handle, PropertyId id, uint32_t size, void* buffer, uint32_t* length,
                                  uint32_t* attribute);

// `notify`: 0x100 applies the value to the hardware at once. Any other bit raises `EvtPropertyChanged`, for
// some settings such as ranges. A control on the same module doesn't notice the change by itself.
ZEL_API ErrorCode KvxPropertyWrite(void* handle, PropertyId id, uint32_t length, void* buffer,
                                   uint32_t notify);

// Acknowledges an event, so that it can come again. For an event that reports data, `lParam` is the number of
// samples that were taken or written; for an overrun or underrun both are the words of its status, or 0 for
// those of the last one. Controls do this for their handlers.
ZEL_API ErrorCode KvxEventClearFlag(void* handle, EventId event, uint32_t lParam, uint32_t rParam);

#endif
