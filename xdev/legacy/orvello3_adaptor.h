// Lets plug-ins of the older interface serve as drivers: behind the adaptor their devices and modules look
// like those of any other plug-in.
#ifndef ORVELLO3_ADAPTOR_H
#define ORVELLO3_ADAPTOR_H

#include "user/daq_module.h"

constexpr int32_t kOlderInterface = 1; // what `getIntfType` answers for the adaptor's objects

// What an older plug-in exports as `Zelk3DeviceObjectCreate`.
using OV3DeviceFactory = ErrorCode (*)(int32_t deviceNumber, AccessMode mode, void** device);

// As `ZelkDeviceObjectCreate`, by way of an older plug-in.
ErrorCode OV3DeviceCreate(OV3DeviceFactory create, int32_t deviceNumber, AccessMode mode,
                          DaqDevModule** device);

// What only an older plug-in's analog inputs can do; `ErrorFuncNotSpted` for all others.
//
// Fills the buffer once. An asynchronous run returns at once, another one when the buffer is full.
ErrorCode OV3AiRunOnce(DaqAiModule& module, bool asynchronous);
// `channel` is that of the first sample, and of the next one on return.
ErrorCode OV3AiScaleData(DaqAiModule& module, void* raw, double* scaled, uint32_t count, uint32_t* channel);

#endif
