#include "drivers/common/device/watchdog.h"

#include <string.h>

#include <algorithm>

#include "linux/ioctls.h"

namespace {

constexpr uint32_t kMostLines = 6; // bytes of the widest module

constexpr uint32_t alignToWord(uint32_t offset)
{
    return (offset + 3) / 4 * 4;
}

} // namespace

struct Watchdog::Request {
    Command command;
    uint32_t time = 0;
    uint32_t flag = 0; // the answer, in its lowest byte
    uint8_t lines[kMostLines] = {};
};

Watchdog::Watchdog(DeviceModule& device, const WatchdogSpec& spec)
    : ModulePart(device)
    , m_width(spec.width)
    , m_lines(spec.settings)
    , m_pattern(m_lines + m_width)
    , m_time(alignToWord(m_pattern + m_width))
{
}

ErrorCode Watchdog::accessDeviceProperty(const PropertyAccess& access)
{
    switch (access.id) {
    case CFG_DeviceWdtDoEnabled:
    case CFG_DeviceWdtDoPattern: {
        const bool isPattern = access.id == CFG_DeviceWdtDoPattern;
        if (access.reads()) {
            return access.answer(m_kernel.block() + (isPattern ? m_pattern : m_lines), m_width);
        }
        uint8_t lines[kMostLines];
        if (ErrorCode result = access.take(lines, m_width)) {
            return result;
        }
        return isPattern ? sendLines(SetPattern, lines)
                         : sendLines(SetEnable, lines, m_kernel.read<uint32_t>(m_time));
    }
    case CFG_DeviceWdtTime: {
        if (access.reads()) {
            return access.answer(m_kernel.read<uint32_t>(m_time));
        }
        uint8_t lowest; // programs may give a time of one byte
        if (ErrorCode result = access.take(lowest)) {
            return result;
        }
        uint32_t time = 0;
        memcpy(&time, access.buffer, std::min<size_t>(access.size, sizeof time));
        return sendLines(SetEnable, m_kernel.block() + m_lines, time);
    }
    case CFG_DeviceWdtFlag:
        return accessFlag(access);
    default:
        return ErrorPropNotSpted;
    }
}

ErrorCode Watchdog::accessFlag(const PropertyAccess& access)
{
    Request request{.command = access.reads() ? GetFlag : ClearFlag};
    const ErrorCode result = m_kernel.send(IOCTL_DEV_WDT_CMD, &request);
    return result == Success && access.reads() ? access.answer(uint8_t(request.flag)) : result;
}

ErrorCode Watchdog::sendLines(Command command, const uint8_t* lines, uint32_t time)
{
    Request request{.command = command, .time = time};
    std::copy_n(lines, m_width, request.lines);
    return m_kernel.send(IOCTL_DEV_WDT_CMD, &request);
}

void Watchdog::restoreProtection()
{
    sendLines(SetPattern, m_kernel.block() + m_pattern);
    sendLines(SetEnable, m_kernel.block() + m_lines, m_kernel.read<uint32_t>(m_time));
}
