// The functions that work on device and module handles: one call for each operation of a driver, without the
// states, waits and handlers of a control. Also those that fill the device table.
//
// `KvxDeviceOpen` hands out a device, `KvxDeviceGetModuleHandle` its function modules. Both stay valid until
// the device is closed as often as it was opened; then, and for a null handle or one of another kind, the
// functions answer `ErrorHandleNotValid`. A pointer that is missing answers `ErrorBufferIsNull`, and an
// operation that the module doesn't have `ErrorFuncNotSpted`.
//
// Settings are properties: see `KvxPropertyRead` and `KvxPropertyWrite` in zelk_device.h. Units, samples and
// the ranges of channels are as for the controls.
#ifndef KVX_FUNCTIONS_H
#define KVX_FUNCTIONS_H

#include <stdbool.h>

#include "zelkctrl.h"

// ---------------------------------------------------------------------------------------------
// Devices

// Within a process, all callers that open a device for reading share it, and all that open it for writing.
// `ModeWriteWithReset` also resets a device that is open already. `*device` is null after a failure. When a
// USB module has come back, close it as often as it was opened, and open it anew.
ZEL_API ErrorCode KvxDeviceOpen(int32_t deviceNumber, AccessMode mode, void** device);
// The last close waits for the calls that other threads have in the device, and ends a run that one waits
// for. One close too many answers `Success`, and may hit a device that was opened since.
ZEL_API ErrorCode KvxDeviceClose(void* device);

// `index` counts the device's modules of this type from 0. A module is not closed by itself.
ZEL_API ErrorCode KvxDeviceGetModuleHandle(void* device, ModuleType type, uint32_t index, void** module);

// A device that is open for reading takes over the settings that a writer has made since.
ZEL_API ErrorCode KvxDeviceRefreshProperties(void* device);

// Stops the work of all modules and releases their buffers, also those of controls. Pass 1 for `state`.
ZEL_API ErrorCode KvxDeviceReset(void* device, uint32_t state);

// As `TDeviceCtrl_ReadPrivateRegion` and `TDeviceCtrl_WritePrivateRegion`.
ZEL_API ErrorCode KvxDevicePrivateRegionRead(void* device, uint32_t signature, uint32_t length,
                                             uint8_t* data);
ZEL_API ErrorCode KvxDevicePrivateRegionWrite(void* device, uint32_t signature, uint32_t length,
                                              uint8_t* data);

// `length` bytes of registers, at an address that lies in one of the device's `CFG_DeviceBaseAddresses`. Only
// plug-ins of the older interface offer this.
ZEL_API ErrorCode KvxDeviceReadPorts(void* device, uint32_t address, uint32_t length, void* data);
ZEL_API ErrorCode KvxDeviceWritePorts(void* device, uint32_t address, uint32_t length, void* data);

// ---------------------------------------------------------------------------------------------
// Stored properties and events, of devices and modules

// The values that the configuration database holds for the product. Sizes and lengths are in bytes.
ZEL_API ErrorCode KvxPropertyReadFromRegistry(void* handle, PropertyId id, uint32_t bufferSize, void* buffer,
                                              uint32_t* dataLength);
ZEL_API ErrorCode KvxPropertyWriteToRegistry(void* handle, PropertyId id, uint32_t dataLength, void* buffer);

// An event object to wait for with `WaitForMultipleObjects` of user/zelutil.h, which takes `-lzelkorutil`. It
// belongs to the module. After each signal, acknowledge the event with `KvxEventClearFlag`.
ZEL_API ErrorCode KvxEventGetHandle(void* handle, EventId id, void** event);

// For an event that reports data: the number of samples and their offset in the buffer. For
// `EvtBufferedAiStopped`: whether the run has ended, and the samples that are left. Both may be null.
ZEL_API ErrorCode KvxEventGetLastStatus(void* handle, EventId id, uint32_t* lParam, uint32_t* rParam);

// ---------------------------------------------------------------------------------------------
// Analog input modules

// Raw codes, scaled values, or both.
ZEL_API ErrorCode KvxAiReadSamples(void* module, uint32_t startChannel, uint32_t channelCount, void* raw,
                                   double* scaled);

// `*buffer` receives the ring of raw samples, for which `count` is the wanted length. It belongs to the
// module and is valid until the next `Prepare` or `Release`. A control that had the module's buffer loses it.
ZEL_API ErrorCode KvxBufferedAiPrepare(void* module, uint32_t count, void** buffer);

// Returns at once. `CFG_RecordSectionLength`, `CFG_RecordSectionCount` and `CFG_RecordCycles` say when the
// run ends, unless a trigger ends it.
ZEL_API ErrorCode KvxBufferedAiRun(void* module);

// Fills the buffer once, and waits for that unless it is `asynchronous`. Only plug-ins of the older interface
// offer this.
ZEL_API ErrorCode KvxBufferedAiRunOnce(void* module, uint32_t asynchronous);

ZEL_API ErrorCode KvxBufferedAiStop(void* module);
ZEL_API ErrorCode KvxBufferedAiRelease(void* module);

// Gives the next `count` samples of the buffer, scaled, whatever `raw` points to; it must not be null. They
// count as read once `EvtBufferedAiDataReady` is acknowledged with their number. A plug-in of the older
// interface scales `raw` instead, with `channel` as in `KvxBufferedAoScaleData`.
// The call doesn't go beyond the end of one of several records: ask for no more than what is left of it. With
// the last samples of a record, or of a run that was stopped, it can answer `WarningRecordEnd`.
ZEL_API ErrorCode KvxBufferedAiScaleData(void* module, void* raw, double* scaled, uint32_t count,
                                         uint32_t* channel);

// ---------------------------------------------------------------------------------------------
// Analog output modules

// As `TInstantAoCtrl_WriteAny`.
ZEL_API ErrorCode KvxAoWriteSamples(void* module, uint32_t startChannel, uint32_t channelCount, void* raw,
                                    double* scaled);

// `*buffer` receives a ring of `count` raw samples for the program to fill, valid until the next `Prepare` or
// `Release`; or the address 1, where only a control can fill it. A control that had the buffer loses it.
// `CFG_SectionDataCount` is the number of samples after which the module asks for more. Before the run,
// acknowledge `EvtBufferedAoDataTransmitted` with the number of samples that you have filled in: else its
// first signal offers the whole buffer, and a refill overwrites what has not been played.
ZEL_API ErrorCode KvxBufferedAoPrepare(void* module, uint32_t count, void** buffer);

// Turns `count` values into raw samples. `channel` is the first one's place in the scan on entry and the next
// one's on return; null for data that begin a scan.
ZEL_API ErrorCode KvxBufferedAoScaleData(void* module, double* scaled, void* raw, uint32_t count,
                                         uint32_t* channel);

// Goes round the buffer without an end, and returns at once.
ZEL_API ErrorCode KvxBufferedAoRun(void* module);

// Plays the buffer once, and waits for that unless it is `asynchronous`.
ZEL_API ErrorCode KvxBufferedAoRunOnce(void* module, uint32_t asynchronous);

// `action` is a `StopAction`.
ZEL_API ErrorCode KvxBufferedAoStop(void* module, uint32_t action);
ZEL_API ErrorCode KvxBufferedAoRelease(void* module);

// ---------------------------------------------------------------------------------------------
// Digital modules: one byte for each port, bits 0 to 7

ZEL_API ErrorCode KvxDiReadPorts(void* module, uint32_t startPort, uint32_t portCount, uint8_t* data);
ZEL_API ErrorCode KvxDoWritePorts(void* module, uint32_t startPort, uint32_t portCount, uint8_t* data);
ZEL_API ErrorCode KvxDoReadBackPorts(void* module, uint32_t startPort, uint32_t portCount, uint8_t* data);
ZEL_API ErrorCode KvxDiReadBit(void* module, uint32_t port, uint32_t bit, uint8_t* value);
ZEL_API ErrorCode KvxDoWriteBit(void* module, uint32_t port, uint32_t bit, uint8_t value);
ZEL_API ErrorCode KvxDoReadBackBit(void* module, uint32_t port, uint32_t bit, uint8_t* value);

// Arms the snapshot for the event of one channel or port, such as `EvtDiintChannel017`. `*snapshot` receives
// the address of the module's memory that holds the ports' values at the last such event; it is valid until
// `KvxDiSnapStop`.
ZEL_API ErrorCode KvxDiSnapStart(void* module, EventId id, uint32_t startPort, uint32_t portCount,
                                 uint8_t** snapshot);
ZEL_API ErrorCode KvxDiSnapStop(void* module, EventId id);

// The safe state of the outputs of a Lumo-391. The master feeds their watchdog, so `Feed` answers
// `ErrorPropNotSpted`.
ZEL_API ErrorCode KvxDoReflectWdtLockStart(void* module);
ZEL_API ErrorCode KvxDoReflectWdtFeed(void* module);
ZEL_API ErrorCode KvxDoReflectWdtLockStop(void* module);

// ---------------------------------------------------------------------------------------------
// Counter modules
//
// `start` and `count` name a run of counters, and arrays have an element for each of them.

// Stops the counters, whatever they were started for.
ZEL_API ErrorCode KvxCounterReset(void* module, uint32_t start, uint32_t count);

// Plain counting, which no product lists among its capabilities. Both arrays are needed.
ZEL_API ErrorCode KvxCounterStart(void* module, uint32_t start, uint32_t count);
ZEL_API ErrorCode KvxCounterRead(void* module, uint32_t start, uint32_t count, uint32_t* values,
                                 uint32_t* status);

ZEL_API ErrorCode KvxEventCountStart(void* module, uint32_t start, uint32_t count);
ZEL_API ErrorCode KvxEventCountRead(void* module, uint32_t start, uint32_t count, uint32_t* values);
ZEL_API ErrorCode KvxOneShotStart(void* module, uint32_t start, uint32_t count);
ZEL_API ErrorCode KvxTimerPulseStart(void* module, uint32_t start, uint32_t count);
ZEL_API ErrorCode KvxPwmOutStart(void* module, uint32_t start, uint32_t count);

// The values are in hertz.
ZEL_API ErrorCode KvxFrequencyMeasureStart(void* module, uint32_t start, uint32_t count);
ZEL_API ErrorCode KvxFrequencyMeasureRead(void* module, uint32_t start, uint32_t count, double* values);

// The periods are in seconds.
ZEL_API ErrorCode KvxPwmInStart(void* module, uint32_t start, uint32_t count);
ZEL_API ErrorCode KvxPwmInRead(void* module, uint32_t start, uint32_t count, double* high, double* low);

// `mode` goes to the driver; controls pass 1.
ZEL_API ErrorCode KvxUpDownCountStart(void* module, uint32_t start, uint32_t count, uint32_t mode);
ZEL_API ErrorCode KvxUpDownCountValueReset(void* module, uint32_t start, uint32_t count);
ZEL_API ErrorCode KvxUpDownCountRead(void* module, uint32_t start, uint32_t count, uint32_t* values);

// `*values` receives the address of the module's memory that holds the counts at the last such event; it is
// valid until `KvxCounterSnapStop`. `status` may be null.
ZEL_API ErrorCode KvxCounterSnapStart(void* module, EventId id, uint32_t start, uint32_t count,
                                      uint32_t** values, uint32_t** status);
ZEL_API ErrorCode KvxCounterSnapStop(void* module, EventId id);

// As `TUdCounterCtrl_CompareSetTable` and its like.
ZEL_API ErrorCode KvxCounterCompareSetTable(void* module, uint32_t counter, uint32_t count, uint32_t* table);
ZEL_API ErrorCode KvxCounterCompareAppendTable(void* module, uint32_t counter, uint32_t count,
                                               uint32_t* table);
ZEL_API ErrorCode KvxCounterCompareSetInterval(void* module, uint32_t counter, uint32_t start,
                                               uint32_t increment, uint32_t count);
ZEL_API ErrorCode KvxCounterCompareAppendInterval(void* module, uint32_t counter, uint32_t start,
                                                  uint32_t increment, uint32_t count);
ZEL_API ErrorCode KvxCounterCompareClear(void* module, uint32_t counter);

// ---------------------------------------------------------------------------------------------
// The device table
//
// For the programs that run when the machine boots or a device comes and goes. They need the right to write
// the configuration database.

// Asks the kernel driver behind a node such as "/dev/daq0" for its device, and enters that as present. A new
// device gets a description such as "KX-679,BID#0". `ErrorDeviceNotExist` when the node can't be opened,
// `ErrorDeviceUnrecognized` when it doesn't answer.
ZEL_API ErrorCode KvxDeviceStartupInitialize(const char* devicePath);

// Enters a remote module behind the EtherCAT master at `devicePath` as present. It also gets the settings
// that the database holds for its product. `identity` needs the `ProductId`; as `BusSlot` the `dwSlaveId` of
// lumo300.h; a `BoardId` from 1 on that no equal module has; the `DriverSpec` 4; the `DriverName` "lumo300";
// and a `DeviceName` for the description. First mark all modules as absent: one that is present answers
// `ErrorFixNumberConflict`.
ZEL_API ErrorCode KvxDeviceStartupExtECAT(const char* devicePath, const DEVICE_HWINFO* identity);

// Marks the device of a node as absent or, for null, all devices. Its row stays, and fused devices stay
// present. Programs that have it open are told of a removal only when the node is gone.
ZEL_API void KvxDeviceResetActiveFlag(const char* devicePath);

// Removes the rows that other generations of drivers have left.
ZEL_API ErrorCode KvxDeviceResyncDeviceInfo(void);

// Mark rows as present or absent: those of the plug-in "zelsimulator", and that of the sound card at a path.
// Neither has to do with the cards of libzelsim.
ZEL_API void KvxSetSimulatorActiveFlag(bool active);
ZEL_API ErrorCode KvxAudioDeviceStartupInitialize(const char* devicePath, uint32_t unused, bool active);

// ---------------------------------------------------------------------------------------------
// Functions that only keep older programs linking
//
// With valid arguments they answer `ErrorFuncNotSpted`. The controls have scale tables and clocked digital
// I/O.

ZEL_API ErrorCode KvxDeviceShowConfigDialogBox(void* device, ...);
ZEL_API ErrorCode KvxAiGetScaleTable(void* module, uint32_t channel, uint32_t* size, MapFuncPiece* pieces);
ZEL_API ErrorCode KvxAiSetScaleTable(void* module, uint32_t channel, uint32_t size, MapFuncPiece* pieces);
ZEL_API ErrorCode KvxAiGenerateNewValueRange(void* module, uint32_t base, uint32_t size, MapFuncPiece* pieces,
                                             uint32_t* valueRange);
ZEL_API ErrorCode KvxAiGetCjcScaleTable(void* module, uint32_t* size, MapFuncPiece* pieces);
ZEL_API ErrorCode KvxAiSetCjcScaleTable(void* module, uint32_t size, MapFuncPiece* pieces);
ZEL_API ErrorCode KvxAoGetScaleTable(void* module, uint32_t channel, uint32_t* size, MapFuncPiece* pieces);
ZEL_API ErrorCode KvxAoSetScaleTable(void* module, uint32_t channel, uint32_t size, MapFuncPiece* pieces);
ZEL_API ErrorCode KvxAoGenerateNewValueRange(void* module, uint32_t base, uint32_t size, MapFuncPiece* pieces,
                                             uint32_t* valueRange);
ZEL_API ErrorCode KvxBufferedDiPrepare(void* module, uint32_t count, void** buffer);
ZEL_API ErrorCode KvxBufferedDiRunOnce(void* module, uint32_t asynchronous);
ZEL_API ErrorCode KvxBufferedDiRun(void* module);
ZEL_API ErrorCode KvxBufferedDiStop(void* module);
ZEL_API ErrorCode KvxBufferedDiRelease(void* module);
ZEL_API ErrorCode KvxBufferedDoPrepare(void* module, uint32_t count, void** buffer);
ZEL_API ErrorCode KvxBufferedDoRunOnce(void* module, uint32_t asynchronous);
ZEL_API ErrorCode KvxBufferedDoRun(void* module);
ZEL_API ErrorCode KvxBufferedDoStop(void* module, uint32_t action);
ZEL_API ErrorCode KvxBufferedDoRelease(void* module);

// `ErrorDriverCountExceedLimit` in its place when the table has 16 such devices of the product.
ZEL_API ErrorCode KvxAddSimulator(uint32_t productId);

#endif
