// The functions that work on device and module handles: one call for each operation of a driver.
//
// `KvxDeviceOpen` hands out a device, `KvxDeviceGetModuleHandle` its function modules. Both stay valid until
// the device is closed as often as it was opened; then, and for a null handle or one of another kind, the
// functions answer `ErrorHandleNotValid`.
#ifndef KVX_FUNCTIONS_H
#define KVX_FUNCTIONS_H

#include <stdbool.h>

#include "zelkctrl.h"

#define KVX_API ZEL_EXTERN_C ZEL_EXPORT

// ---------------------------------------------------------------------------------------------
// Devices

// All callers that open a device for reading share it, and all that open it for writing.
KVX_API ErrorCode KvxDeviceOpen(int32_t deviceNumber, AccessMode mode, void** device);
KVX_API ErrorCode KvxDeviceClose(void* device);
KVX_API ErrorCode KvxDeviceGetModuleHandle(void* device, ModuleType type, uint32_t index, void** module);
KVX_API ErrorCode KvxDeviceRefreshProperties(void* device);
KVX_API ErrorCode KvxDeviceReset(void* device, uint32_t state);
KVX_API ErrorCode KvxDeviceShowConfigDialogBox(void* device, ...); // there is none

KVX_API ErrorCode KvxDevicePrivateRegionRead(void* device, uint32_t signature, uint32_t length,
                                             uint8_t* data);
KVX_API ErrorCode KvxDevicePrivateRegionWrite(void* device, uint32_t signature, uint32_t length,
                                              uint8_t* data);

// Registers, by an address that lies in one of the device's `CFG_DeviceBaseAddresses`.
KVX_API ErrorCode KvxDeviceReadPorts(void* device, uint32_t address, uint32_t length, void* data);
KVX_API ErrorCode KvxDeviceWritePorts(void* device, uint32_t address, uint32_t length, void* data);

// ---------------------------------------------------------------------------------------------
// Properties and events of devices and modules

// `KvxPropertyRead`, `KvxPropertyWrite` and `KvxEventClearFlag` stand in zelkctrl.h.

// The values that the configuration database holds for the product.
KVX_API ErrorCode KvxPropertyReadFromRegistry(void* handle, PropertyId id, uint32_t bufferSize, void* buffer,
                                              uint32_t* dataLength);
KVX_API ErrorCode KvxPropertyWriteToRegistry(void* handle, PropertyId id, uint32_t dataLength, void* buffer);

KVX_API ErrorCode KvxEventGetHandle(void* handle, EventId id, void** event);
KVX_API ErrorCode KvxEventGetLastStatus(void* handle, EventId id, uint32_t* lParam, uint32_t* rParam);

// ---------------------------------------------------------------------------------------------
// Analog input modules

// Raw codes, scaled values, or both.
KVX_API ErrorCode KvxAiReadSamples(void* module, uint32_t startChannel, uint32_t channelCount, void* raw,
                                   double* scaled);
KVX_API ErrorCode KvxBufferedAiPrepare(void* module, uint32_t count, void** buffer);
// Only inputs behind a plug-in of the older interface can fill their buffer once by one call.
KVX_API ErrorCode KvxBufferedAiRunOnce(void* module, uint32_t asynchronous);
KVX_API ErrorCode KvxBufferedAiRun(void* module);
KVX_API ErrorCode KvxBufferedAiStop(void* module);
KVX_API ErrorCode KvxBufferedAiRelease(void* module);
// All others deliver the next data of their buffer, whatever `raw` holds.
KVX_API ErrorCode KvxBufferedAiScaleData(void* module, void* raw, double* scaled, uint32_t count,
                                         uint32_t* channel);
KVX_API ErrorCode KvxAiGetScaleTable(void* module, uint32_t channel, uint32_t* size, MapFuncPiece* pieces);
KVX_API ErrorCode KvxAiSetScaleTable(void* module, uint32_t channel, uint32_t size, MapFuncPiece* pieces);
KVX_API ErrorCode KvxAiGenerateNewValueRange(void* module, uint32_t base, uint32_t size, MapFuncPiece* pieces,
                                             uint32_t* valueRange);
KVX_API ErrorCode KvxAiGetCjcScaleTable(void* module, uint32_t* size, MapFuncPiece* pieces);
KVX_API ErrorCode KvxAiSetCjcScaleTable(void* module, uint32_t size, MapFuncPiece* pieces);

// ---------------------------------------------------------------------------------------------
// Analog output modules

KVX_API ErrorCode KvxAoWriteSamples(void* module, uint32_t startChannel, uint32_t channelCount, void* raw,
                                    double* scaled);
KVX_API ErrorCode KvxBufferedAoPrepare(void* module, uint32_t count, void** buffer);
// An asynchronous run returns at once, another one when the buffer was played out.
KVX_API ErrorCode KvxBufferedAoRunOnce(void* module, uint32_t asynchronous);
KVX_API ErrorCode KvxBufferedAoRun(void* module);
KVX_API ErrorCode KvxBufferedAoStop(void* module, uint32_t action);
KVX_API ErrorCode KvxBufferedAoRelease(void* module);
KVX_API ErrorCode KvxBufferedAoScaleData(void* module, double* scaled, void* raw, uint32_t count,
                                         uint32_t* channel);
KVX_API ErrorCode KvxAoGetScaleTable(void* module, uint32_t channel, uint32_t* size, MapFuncPiece* pieces);
KVX_API ErrorCode KvxAoSetScaleTable(void* module, uint32_t channel, uint32_t size, MapFuncPiece* pieces);
KVX_API ErrorCode KvxAoGenerateNewValueRange(void* module, uint32_t base, uint32_t size, MapFuncPiece* pieces,
                                             uint32_t* valueRange);

// ---------------------------------------------------------------------------------------------
// Digital modules: one byte for each port, bits 0 to 7

KVX_API ErrorCode KvxDiReadPorts(void* module, uint32_t startPort, uint32_t portCount, uint8_t* data);
KVX_API ErrorCode KvxDoWritePorts(void* module, uint32_t startPort, uint32_t portCount, uint8_t* data);
KVX_API ErrorCode KvxDoReadBackPorts(void* module, uint32_t startPort, uint32_t portCount, uint8_t* data);
KVX_API ErrorCode KvxDiReadBit(void* module, uint32_t port, uint32_t bit, uint8_t* value);
KVX_API ErrorCode KvxDoWriteBit(void* module, uint32_t port, uint32_t bit, uint8_t value);
KVX_API ErrorCode KvxDoReadBackBit(void* module, uint32_t port, uint32_t bit, uint8_t* value);

// The ports' values at an event stand in `*snapshot` until `KvxDiSnapStop`.
KVX_API ErrorCode KvxDiSnapStart(void* module, EventId id, uint32_t startPort, uint32_t portCount,
                                 uint8_t** snapshot);
KVX_API ErrorCode KvxDiSnapStop(void* module, EventId id);

// The watchdog sets the outputs to a safe state when it is not fed in time.
KVX_API ErrorCode KvxDoReflectWdtLockStart(void* module);
KVX_API ErrorCode KvxDoReflectWdtFeed(void* module);
KVX_API ErrorCode KvxDoReflectWdtLockStop(void* module);

KVX_API ErrorCode KvxBufferedDiPrepare(void* module, uint32_t count, void** buffer);
KVX_API ErrorCode KvxBufferedDiRunOnce(void* module, uint32_t asynchronous);
KVX_API ErrorCode KvxBufferedDiRun(void* module);
KVX_API ErrorCode KvxBufferedDiStop(void* module);
KVX_API ErrorCode KvxBufferedDiRelease(void* module);
KVX_API ErrorCode KvxBufferedDoPrepare(void* module, uint32_t count, void** buffer);
KVX_API ErrorCode KvxBufferedDoRunOnce(void* module, uint32_t asynchronous);
KVX_API ErrorCode KvxBufferedDoRun(void* module);
KVX_API ErrorCode KvxBufferedDoStop(void* module, uint32_t action);
KVX_API ErrorCode KvxBufferedDoRelease(void* module);

// ---------------------------------------------------------------------------------------------
// Counter modules: `start` and `count` name a run of counters

KVX_API ErrorCode KvxCounterReset(void* module, uint32_t start, uint32_t count);
KVX_API ErrorCode KvxCounterStart(void* module, uint32_t start, uint32_t count);
KVX_API ErrorCode KvxCounterRead(void* module, uint32_t start, uint32_t count, uint32_t* values,
                                 uint32_t* status);
KVX_API ErrorCode KvxEventCountStart(void* module, uint32_t start, uint32_t count);
KVX_API ErrorCode KvxEventCountRead(void* module, uint32_t start, uint32_t count, uint32_t* values);
KVX_API ErrorCode KvxOneShotStart(void* module, uint32_t start, uint32_t count);
KVX_API ErrorCode KvxTimerPulseStart(void* module, uint32_t start, uint32_t count);
KVX_API ErrorCode KvxFrequencyMeasureStart(void* module, uint32_t start, uint32_t count);
KVX_API ErrorCode KvxFrequencyMeasureRead(void* module, uint32_t start, uint32_t count, double* values);
KVX_API ErrorCode KvxPwmInStart(void* module, uint32_t start, uint32_t count);
KVX_API ErrorCode KvxPwmInRead(void* module, uint32_t start, uint32_t count, double* high, double* low);
KVX_API ErrorCode KvxPwmOutStart(void* module, uint32_t start, uint32_t count);
KVX_API ErrorCode KvxUpDownCountStart(void* module, uint32_t start, uint32_t count, uint32_t mode);
KVX_API ErrorCode KvxUpDownCountValueReset(void* module, uint32_t start, uint32_t count);
KVX_API ErrorCode KvxUpDownCountRead(void* module, uint32_t start, uint32_t count, uint32_t* values);
KVX_API ErrorCode KvxCounterSnapStart(void* module, EventId id, uint32_t start, uint32_t count,
                                      uint32_t** values, uint32_t** status);
KVX_API ErrorCode KvxCounterSnapStop(void* module, EventId id);
KVX_API ErrorCode KvxCounterCompareSetTable(void* module, uint32_t counter, uint32_t count, uint32_t* table);
KVX_API ErrorCode KvxCounterCompareAppendTable(void* module, uint32_t counter, uint32_t count,
                                               uint32_t* table);
KVX_API ErrorCode KvxCounterCompareSetInterval(void* module, uint32_t counter, uint32_t start,
                                               uint32_t increment, uint32_t count);
KVX_API ErrorCode KvxCounterCompareAppendInterval(void* module, uint32_t counter, uint32_t start,
                                                  uint32_t increment, uint32_t count);
KVX_API ErrorCode KvxCounterCompareClear(void* module, uint32_t counter);

// ---------------------------------------------------------------------------------------------
// Start-up, for the programs that run when the machine boots or a device comes and goes

KVX_API ErrorCode KvxDeviceStartupInitialize(const char* devicePath);
KVX_API ErrorCode KvxDeviceStartupExtECAT(const char* devicePath, const DEVICE_HWINFO* identity);
KVX_API ErrorCode KvxDeviceResyncDeviceInfo(void);
KVX_API void KvxDeviceResetActiveFlag(const char* devicePath); // null: of all devices
KVX_API void KvxSetSimulatorActiveFlag(bool active);
KVX_API ErrorCode KvxAudioDeviceStartupInitialize(const char* devicePath, uint32_t unused, bool active);
KVX_API ErrorCode KvxAddSimulator(uint32_t productId);

#endif
