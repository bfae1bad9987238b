// Vendor requests to the units of a USB module, which go there as control transfers, and the commands of its
// controller that are made of them.
#ifndef MODULE_CONTROLLER_H
#define MODULE_CONTROLLER_H

#include "drivers/common/device/kern_stub.h"

struct ControlTransfer {
    enum Request : uint8_t { ReadRegister = 1, WriteRegister = 2, Command = 3 };
    enum Unit : uint32_t { Controller = 1, Converters = 2, Outputs = 3 };

    uint8_t request;
    uint8_t target = 0; // the module's slot, and one of its units
    uint16_t address = 0;
    uint32_t data[63] = {};

    static uint8_t targetOf(uint32_t slot, uint32_t unit) { return uint8_t(slot << 4 | unit); }
};

static_assert(sizeof(ControlTransfer) == 256);

// How a family of modules is spoken to.
struct ControlLink {
    uint32_t slot;
    bool announcesReads = false;            // the transfer goes out before its answer is fetched
    ControlTransfer::Request resultRequest; // that fetches the result of a command
};

// The controller in a USB module. All operations answer `ErrorDeviceIoTimeOut` when the module does not
// answer, and `ErrorFuncBusy` when its controller stays busy. Each holds the device's lock.
class ModuleController {
public:
    ModuleController(DaqKernStub& kernel, const ControlLink& link)
        : m_kernel(kernel)
        , m_link(link)
    {
    }

    ErrorCode write(ControlTransfer::Unit unit, ControlTransfer transfer) const;
    ErrorCode read(ControlTransfer::Unit unit,
                   ControlTransfer& transfer) const; // and the answer in its place

    ErrorCode waitUntilReady() const;
    // Waits for the controller before the command, not after it.
    ErrorCode command(uint32_t number, uint32_t value) const;
    ErrorCode readRegister(uint32_t number, uint32_t& value) const;

private:
    ErrorCode askUntilReady(ControlTransfer::Request request, ControlTransfer& answer) const;

    DaqKernStub& m_kernel;
    const ControlLink m_link;
};

#endif
