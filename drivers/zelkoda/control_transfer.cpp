#include "drivers/zelkoda/control_transfer.h"

#include "linux/ioctls.h"

namespace {

constexpr uint32_t kSlotAt = 0x1C; // in the block

// Addresses of the controller
constexpr uint16_t kCommand = 0x20;
constexpr uint16_t kStatus = 0x21; // the result of a command follows it

constexpr uint32_t kBusy = 0x80000000;
constexpr uint32_t kPatience = 10000; // questions to a busy controller

} // namespace

uint32_t slotOf(const DaqKernStub& kernel)
{
    return kernel.read<uint32_t>(kSlotAt);
}

bool ControlTransfer::read(const DaqKernStub& kernel, uint32_t unit)
{
    target = targetOf(kernel, unit);
    return kernel.request(IOCTL_DEV_DBG_USB_IN, this);
}

bool ControlTransfer::write(const DaqKernStub& kernel, uint32_t unit)
{
    target = targetOf(kernel, unit);
    return kernel.request(IOCTL_DEV_DBG_USB_OUT, this);
}

ErrorCode ModuleController::waitUntilReady() const
{
    ControlTransfer answer;
    return askUntilReady(ControlTransfer::ReadRegister, answer);
}

// Without its command, the result would be that of the one before.
ErrorCode ModuleController::readRegister(uint32_t number, uint32_t& value) const
{
    if (ErrorCode result = waitUntilReady()) {
        return result;
    }
    ControlTransfer transfer = {.request = ControlTransfer::Command, .address = kCommand, .data = {number}};
    if (!transfer.write(m_kernel, ControlTransfer::Controller)) {
        return ErrorDeviceIoTimeOut;
    }
    if (ErrorCode result = askUntilReady(ControlTransfer::Command, transfer)) {
        return result;
    }
    value = transfer.data[1];
    return Success;
}

ErrorCode ModuleController::askUntilReady(ControlTransfer::Request request, ControlTransfer& answer) const
{
    for (uint32_t i = 0; i < kPatience; i++) {
        answer = {.request = request, .address = kStatus};
        if (!answer.read(m_kernel, ControlTransfer::Controller)) {
            return ErrorDeviceIoTimeOut;
        }
        if ((answer.data[0] & kBusy) == 0) {
            return Success;
        }
    }
    return ErrorFuncBusy;
}
