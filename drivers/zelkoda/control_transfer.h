// How the units of a module are reached.
#ifndef CONTROL_TRANSFER_H
#define CONTROL_TRANSFER_H

#include "drivers/common/device/module_controller.h"

// Requests that carry a word for each channel
constexpr uint8_t kFourWords = 5;
constexpr uint8_t kAllWords = 0x21;

// The module's slot in its chassis.
inline uint32_t slotOf(const DaqKernStub& kernel)
{
    constexpr uint32_t kSlotAt = 0x1C; // in the block
    return kernel.read<uint32_t>(kSlotAt);
}

// Not to be kept: the module may come back in another slot.
inline ModuleController controllerOf(DaqKernStub& kernel)
{
    return {kernel, {.slot = slotOf(kernel), .resultRequest = ControlTransfer::Command}};
}

#endif
