#include "drivers/common/device/module_controller.h"

#include "drivers/common/device/patience.h"
#include "linux/ioctls.h"

namespace {

// Addresses of the controller
constexpr uint16_t kCommand = 0x20;
constexpr uint16_t kStatus = 0x21; // the result of a command follows it

constexpr uint32_t kReadCommand = 0x80; // added to a register's number
constexpr uint32_t kBusy = 0x80000000;
constexpr Patience kPatience = {.looks = 10'000};

} // namespace

ErrorCode ModuleController::write(ControlTransfer::Unit unit, ControlTransfer transfer) const
{
    transfer.target = ControlTransfer::targetOf(m_link.slot, unit);
    const std::lock_guard hold(m_kernel);
    return m_kernel.send(IOCTL_DEV_DBG_USB_OUT, &transfer);
}

ErrorCode ModuleController::read(ControlTransfer::Unit unit, ControlTransfer& transfer) const
{
    transfer.target = ControlTransfer::targetOf(m_link.slot, unit);
    const std::lock_guard hold(m_kernel);
    if (m_link.announcesReads && write(unit, transfer) != Success) {
        return ErrorDeviceIoTimeOut;
    }
    return m_kernel.send(IOCTL_DEV_DBG_USB_IN, &transfer);
}

ErrorCode ModuleController::waitUntilReady() const
{
    ControlTransfer answer;
    return askUntilReady(ControlTransfer::ReadRegister, answer);
}

ErrorCode ModuleController::command(uint32_t number, uint32_t value) const
{
    const std::lock_guard hold(m_kernel);
    if (ErrorCode result = waitUntilReady()) {
        return result;
    }
    return write(ControlTransfer::Controller,
                 {.request = ControlTransfer::Command, .address = kCommand, .data = {number, value}});
}

// Without its command, the result would be that of the one before.
ErrorCode ModuleController::readRegister(uint32_t number, uint32_t& value) const
{
    const std::lock_guard hold(m_kernel);
    if (ErrorCode result = command(kReadCommand | number, 0)) {
        return result;
    }
    ControlTransfer answer;
    if (ErrorCode result = askUntilReady(m_link.resultRequest, answer)) {
        return result;
    }
    value = answer.data[1];
    return Success;
}

ErrorCode ModuleController::askUntilReady(ControlTransfer::Request request, ControlTransfer& answer) const
{
    ErrorCode result = Success;
    const auto isOver = [&] {
        answer = {.request = request, .address = kStatus};
        result = read(ControlTransfer::Controller, answer);
        return result != Success || (answer.data[0] & kBusy) == 0;
    };
    const ErrorCode waited = waitUntil(isOver, kPatience);
    return result ? result : waited;
}
