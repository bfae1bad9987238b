// Vendor requests to the units of a module, which go over USB as control transfers, and the commands of its
// controller that are made of them.
#ifndef CONTROL_TRANSFER_H
#define CONTROL_TRANSFER_H

#include "drivers/common/device/kern_stub.h"

// The module's slot in its chassis.
uint32_t slotOf(const DaqKernStub& kernel);

struct ControlTransfer {
    enum Request : uint8_t { ReadRegister = 1, Command = 3 };
    enum Unit : uint32_t { Controller = 1, Converters = 2 };

    uint8_t request;
    uint8_t target = 0; // the module's slot, and one of its units
    uint16_t address = 0;
    uint32_t data[63] = {};

    // Both are false when the module does not answer. What it answers comes in the data.
    bool read(const DaqKernStub& kernel, uint32_t unit);
    bool write(const DaqKernStub& kernel, uint32_t unit);

    static uint8_t targetOf(const DaqKernStub& kernel, uint32_t unit)
    {
        return uint8_t(slotOf(kernel) << 4 | unit);
    }
};

static_assert(sizeof(ControlTransfer) == 256);

// Its operations answer `ErrorFuncBusy` when it stays busy, and `ErrorDeviceIoTimeOut` when it does not
// answer.
class ModuleController {
public:
    explicit ModuleController(const DaqKernStub& kernel)
        : m_kernel(kernel)
    {
    }

    ErrorCode waitUntilReady() const;
    ErrorCode readRegister(uint32_t number, uint32_t& value) const;

private:
    ErrorCode askUntilReady(ControlTransfer::Request request, ControlTransfer& answer) const;

    const DaqKernStub& m_kernel;
};

#endif
