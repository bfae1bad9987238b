// The properties of a device object.
#include <string>

#include "drivers/common/device/device_module.h"
#include "drivers/common/device/device_texts.h"
#include "linux/ioctls.h"
#include "user/wide_text.h"

namespace {

constexpr uint32_t kHighestBoardId = 15;

// A text from the kernel driver. `text` stands when the driver refuses or writes nothing.
template <size_t capacity>
std::string askForText(const DaqKernStub& kernel, uint32_t request, const std::string& text)
{
    char answer[capacity] = {};
    text.copy(answer, capacity);
    return kernel.request(request, answer) ? std::string(fieldText(answer)) : text;
}

} // namespace

ErrorCode DeviceModule::PropAccess(PropertyId id, uint32_t& size, void* buffer, uint32_t flags)
{
    const std::lock_guard hold(m_kernel);
    const PropertyAccess access{id, size, buffer, flags};
    for (const auto& part : m_parts) {
        const ErrorCode result = part->accessDeviceProperty(access);
        if (result != ErrorPropNotSpted) {
            return result;
        }
    }
    return access.reads() ? readProperty(access) : writeProperty(access);
}

ErrorCode DeviceModule::readProperty(const PropertyAccess& access)
{
    switch (access.id) {
    case CFG_Description:
        return DeviceGetDescription(m_kernel.number(), &access.size, static_cast<wchar_t*>(access.buffer));
    case CFG_DeviceProductID:
        return access.answer(m_kernel.productId());
    case CFG_DeviceBoardID:
        return access.answer(m_kernel.read<uint32_t>(m_spec.head.boardId));
    case CFG_DeviceBoardVersion: {
        const uint32_t version = m_kernel.read<uint32_t>(m_spec.head.boardVersion);
        return answerText(access,
                          boardVersionText(m_spec.head.versionOfBytes ? version & 0xFFFFFF : version));
    }
    case CFG_DeviceDriverVersion:
        return answerText(access,
                          versionText(askForText<64>(m_kernel, IOCTL_DEV_GET_DRV_VER, m_spec.version)));
    case CFG_DeviceDllVersion:
        return answerText(access, versionText(m_spec.version));
    case CFG_DeviceLocation:
        return answerText(access, toWide(askForText<256>(m_kernel, IOCTL_DEV_GET_LOCATION, "")));
    case CFG_DeviceBaseAddresses:
        if (isCard()) {
            return access.answer(m_kernel.block() + m_spec.head.baseAddresses.offset,
                                 m_spec.head.baseAddresses.size);
        }
        break;
    case CFG_DeviceInterrupts:
        if (isCard()) {
            return access.answer(m_kernel.read<uint32_t>(m_spec.head.interrupt));
        }
        break;
    case CFG_DeviceLocateEnabled:
        if (m_spec.locatable) {
            return access.answer(uint32_t(0));
        }
        break;
    default:
        break;
    }
    return access.answerStored(m_kernel.productId(), DaqDevice);
}

ErrorCode DeviceModule::writeProperty(const PropertyAccess& access)
{
    switch (access.id) {
    case CFG_Description:
        if (!access.buffer) {
            return ErrorBufferIsNull;
        }
        return DeviceSetDescription(m_kernel.number(), access.size,
                                    static_cast<const wchar_t*>(access.buffer));
    case CFG_DeviceBoardID:
        return m_spec.boardIdWritable ? sendValue(access, IOCTL_DEV_SET_BOARDID, kHighestBoardId)
                                      : ErrorPropReadOnly;
    case CFG_DeviceLocateEnabled:
        return m_spec.locatable ? sendValue(access, IOCTL_DEV_LOCATE_DEVICE, UINT32_MAX) : ErrorPropNotSpted;
    case CFG_DeviceProductID:
    case CFG_DeviceBoardVersion:
    case CFG_DeviceDriverVersion:
    case CFG_DeviceDllVersion:
    case CFG_DeviceLocation:
        return ErrorPropReadOnly;
    case CFG_DeviceBaseAddresses:
    case CFG_DeviceInterrupts:
        return isCard() ? ErrorPropReadOnly : ErrorPropNotSpted;
    default:
        return ErrorPropNotSpted;
    }
}

// Some settings are a request with the written number in place of a block.
ErrorCode DeviceModule::sendValue(const PropertyAccess& access, uint32_t request, uint32_t highest)
{
    uint32_t value;
    if (ErrorCode result = access.take(value)) {
        return result;
    }
    if (value > highest) {
        return ErrorPropValueOutOfRange;
    }
    return m_kernel.requestValue(request, value) ? Success : ErrorDeviceIoTimeOut;
}
