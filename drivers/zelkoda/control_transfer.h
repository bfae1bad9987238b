// A vendor request to a module's controller, which goes over USB as a control transfer.
#ifndef CONTROL_TRANSFER_H
#define CONTROL_TRANSFER_H

#include "drivers/common/device/kern_stub.h"
#include "linux/ioctls.h"

struct ControlTransfer {
    uint8_t request;
    uint8_t target = 0; // the module's slot in its chassis, and one of its units
    uint16_t address = 0;
    uint32_t data[63] = {};

    // Both are false when the module does not answer. What it answers comes in the data.
    bool read(const DaqKernStub& kernel, uint32_t unit) { return send(kernel, unit, IOCTL_DEV_DBG_USB_IN); }
    bool write(const DaqKernStub& kernel, uint32_t unit) { return send(kernel, unit, IOCTL_DEV_DBG_USB_OUT); }

    static uint8_t targetOf(const DaqKernStub& kernel, uint32_t unit)
    {
        constexpr uint32_t kSlotAt = 0x1C; // in the block
        return uint8_t(kernel.read<uint32_t>(kSlotAt) << 4 | unit);
    }

private:
    bool send(const DaqKernStub& kernel, uint32_t unit, uint32_t direction)
    {
        target = targetOf(kernel, unit);
        return kernel.request(direction, this);
    }
};

static_assert(sizeof(ControlTransfer) == 256);

#endif
