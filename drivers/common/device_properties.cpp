// The properties of a device object.
#include <algorithm>
#include <stdio.h>
#include <string>

#include "drivers/common/device_module.h"
#include "linux/ioctls.h"
#include "user/prop_copy.h"
#include "user/wide_text.h"

namespace {

ErrorCode copyText(const std::wstring& text, void* buffer, uint32_t& size)
{
    return DefCopyPtr(text.c_str(), uint32_t((text.size() + 1) * sizeof(wchar_t)), buffer, size);
}

// "4, 0, 8, 0" reads 4.0.8.0.
std::wstring versionText(std::string version)
{
    std::erase(version, ' ');
    std::ranges::replace(version, ',', '.');
    return toWide(version);
}

std::wstring boardVersionText(uint32_t version)
{
    wchar_t text[32];
    const int length =
        swprintf(text, std::size(text), L"%X %02x-%x", version >> 16, version >> 8 & 0xFF, version & 0xFF);
    return std::wstring(text, size_t(length));
}

// The kernel driver answers a text in a buffer of `size` characters; when it refuses, `fallback` stands.
template <size_t size>
std::string askText(const DaqKernStub& kernel, uint32_t request, const char* fallback)
{
    char text[size] = {};
    if (!kernel.request(request, text)) {
        return fallback;
    }
    return std::string(fieldText(text));
}

} // namespace

ErrorCode DeviceModule::PropAccess(PropertyId id, uint32_t& size, void* buffer, uint32_t flags)
{
    const std::lock_guard hold(m_kernel);
    return flags & OpGet ? readProperty(id, size, buffer) : writeProperty(id, size, buffer);
}

ErrorCode DeviceModule::readProperty(PropertyId id, uint32_t& size, void* buffer)
{
    const BlockSpec& block = m_spec.block;
    switch (id) {
    case CFG_Description:
        return DeviceGetDescription(m_kernel.number(), &size, static_cast<wchar_t*>(buffer));
    case CFG_DeviceProductID:
        return DefCopyT(m_kernel.productId(), buffer, size);
    case CFG_DeviceBoardID:
        return DefCopyT(m_kernel.read<uint32_t>(block.boardId), buffer, size);
    case CFG_DeviceBoardVersion:
        return copyText(boardVersionText(m_kernel.read<uint32_t>(block.boardVersion)), buffer, size);
    case CFG_DeviceDriverVersion:
        return copyText(versionText(askText<64>(m_kernel, IOCTL_DEV_GET_DRV_VER, m_spec.version)), buffer,
                        size);
    case CFG_DeviceDllVersion:
        return copyText(versionText(m_spec.version), buffer, size);
    case CFG_DeviceLocation:
        return copyText(toWide(askText<256>(m_kernel, IOCTL_DEV_GET_LOCATION, "")), buffer, size);
    case CFG_DeviceBaseAddresses:
        return DefCopyPtr(m_kernel.block() + block.baseAddresses, block.baseAddressesSize, buffer, size);
    case CFG_DeviceInterrupts:
        return DefCopyT(m_kernel.read<uint32_t>(block.interrupt), buffer, size);
    default:
        return PropReadValueDB(m_kernel.productId(), DaqDevice, id, &size, buffer);
    }
}

ErrorCode DeviceModule::writeProperty(PropertyId id, uint32_t size, const void* buffer)
{
    switch (id) {
    case CFG_Description:
        return buffer ? DeviceSetDescription(m_kernel.number(), size, static_cast<const wchar_t*>(buffer))
                      : ErrorBufferIsNull;
    case CFG_DeviceProductID:
    case CFG_DeviceBoardID:
    case CFG_DeviceBoardVersion:
    case CFG_DeviceDriverVersion:
    case CFG_DeviceDllVersion:
    case CFG_DeviceLocation:
    case CFG_DeviceBaseAddresses:
    case CFG_DeviceInterrupts:
        return ErrorPropReadOnly;
    default:
        return ErrorPropNotSpted;
    }
}
