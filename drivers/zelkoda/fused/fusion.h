// Fusing and parting modules. A fused device is a row of the device table whose "FusionID" lists its
// children; each child's row holds the fused device's number there.
#ifndef KODA_FUSION_H
#define KODA_FUSION_H

#include <span>
#include <vector>

#include "user/zelutil.h"

namespace KodaFused {

constexpr int32_t kNewDevice = -1; // in place of a fused device's number

// A board id holds the module's slot, counted from 1, and above it the key of its chassis.
constexpr int32_t chassisOf(int32_t boardId)
{
    return boardId >> 4;
}

constexpr int32_t slotOf(int32_t boardId)
{
    return boardId & 0xF;
}

using Devices = std::span<const int32_t>;

bool isFusedDevice(int32_t deviceNumber);
// The children's numbers, ascending.
ErrorCode readChildren(int32_t fusedDevice, std::vector<int32_t>& children);

ErrorCode checkFusable(int32_t fusedDevice, Devices devices);
ErrorCode fuse(int32_t fusedDevice, Devices devices);
// `remaining` becomes the number of children left, or -1.
ErrorCode defuse(int32_t fusedDevice, Devices devices, int32_t* remaining);
// `count` is the room in `devices` on entry and the number of children on return.
ErrorCode listChildren(int32_t fusedDevice, int32_t* count, int32_t* devices);
// What the row of a new fused device begins with.
ErrorCode identifyNewDevice(DEVICE_HWINFO& record);

} // namespace KodaFused

#endif
