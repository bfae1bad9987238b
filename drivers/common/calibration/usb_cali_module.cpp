#include "drivers/common/calibration/usb_cali_module.h"

#include "linux/ioctls.h"

namespace {

enum Command : uint8_t { WriteRegister = 0x28, WriteParameter = 0x3A, ReadParameter = 0x3B };

constexpr uint32_t kValueShift = 8; // a parameter's number and its value share a word

} // namespace

UsbCommand UsbCommand::registerWrite(Target target, uint32_t number, uint32_t value)
{
    return {.command = WriteRegister, .target = target, .data = {0, number, value}};
}

ErrorCode UsbCaliModule::send(std::initializer_list<UsbCommand> commands)
{
    const std::lock_guard hold(m_kernel);
    for (UsbCommand command : commands) {
        if (!m_kernel.request(IOCTL_DEV_DBG_USB_OUT, &command)) {
            return ErrorDeviceIoTimeOut;
        }
    }
    return Success;
}

ErrorCode UsbCaliModule::readTrim(uint32_t number, uint32_t& code)
{
    UsbCommand command = {.isAnswered = true,
                          .command = ReadParameter,
                          .target = UsbCommand::Device,
                          .data = {kReadTrim | number}};
    const std::lock_guard hold(m_kernel);
    if (send({command}) != Success || !m_kernel.request(IOCTL_DEV_DBG_USB_IN, &command)) {
        return ErrorDeviceIoTimeOut;
    }
    code = command.data[0] >> kValueShift;
    return Success;
}

ErrorCode UsbCaliModule::writeTrim(uint32_t number, uint32_t code)
{
    const uint32_t word = code << kValueShift | number;
    return send({{.command = WriteParameter, .target = UsbCommand::Device, .data = {word}}});
}
