// Fused devices: modules of the modular USB line that work as one. The line's plug-in fuses them; here stand
// the way to the plug-in and the fused device's row in the device table.
#ifndef FUSION_H
#define FUSION_H

#include "zelkctrl.h"

// What the functions of the C interface do.
namespace FusionDevice {

ErrorCode Create(uint32_t count, const int32_t* children, int32_t& fusedDevice);
ErrorCode AddChildren(int32_t fusedDevice, uint32_t count, const int32_t* children);
// The fused device goes with its last child.
ErrorCode DeleteChildren(int32_t fusedDevice, uint32_t count, const int32_t* children);
ErrorCode GetChildren(int32_t fusedDevice, int32_t* count, int32_t* children);

// Whether the devices could be added.
ErrorCode FusionableCheck(int32_t fusedDevice, uint32_t count, const int32_t* devices);
// `Success`, or `ErrorDeviceNotFusionable` for any other device.
ErrorCode IsFusionDevice(int32_t deviceNumber);

} // namespace FusionDevice

#endif
