#include "drivers/common/device/watchdog.h"

#include <string.h>

#include <algorithm>

#include "linux/ioctls.h"

namespace {

constexpr uint32_t kMostLines = 6; // bytes of the widest module

enum Command : uint32_t { SetEnable = 0, SetPattern = 2, GetFlag = 3, ClearFlag = 4 };

constexpr uint32_t alignToWord(uint32_t offset)
{
    return (offset + 3) / 4 * 4;
}

} // namespace

struct Watchdog::Request {
    uint32_t command;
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
    uint8_t lines[kMostLines];
    switch (access.id) {
    case CFG_DeviceWdtDoEnabled:
        if (access.reads()) {
            return access.answer(m_kernel.block() + m_lines, m_width);
        }
        if (ErrorCode result = access.take(lines, m_width)) {
            return result;
        }
        return enable(m_kernel.read<uint32_t>(m_time), lines);
    case CFG_DeviceWdtDoPattern:
        if (access.reads()) {
            return access.answer(m_kernel.block() + m_pattern, m_width);
        }
        if (ErrorCode result = access.take(lines, m_width)) {
            return result;
        }
        return setPattern(lines);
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
        return enable(time, m_kernel.block() + m_lines);
    }
    case CFG_DeviceWdtFlag:
        return accessFlag(access);
    default:
        return ErrorPropNotSpted;
    }
}

ErrorCode Watchdog::accessFlag(const PropertyAccess& access)
{
    if (!access.reads()) {
        Request request{.command = ClearFlag};
        return send(request);
    }
    Request request{.command = GetFlag};
    if (ErrorCode result = send(request)) {
        return result;
    }
    return access.answer(uint8_t(request.flag));
}

ErrorCode Watchdog::enable(uint32_t time, const uint8_t* lines)
{
    Request request{.command = SetEnable, .time = time};
    std::copy_n(lines, m_width, request.lines);
    return send(request);
}

ErrorCode Watchdog::setPattern(const uint8_t* pattern)
{
    Request request{.command = SetPattern};
    std::copy_n(pattern, m_width, request.lines);
    return send(request);
}

ErrorCode Watchdog::send(Request& request) const
{
    return m_kernel.request(IOCTL_DEV_WDT_CMD, &request) ? Success : ErrorDeviceIoTimeOut;
}

void Watchdog::restoreProtection()
{
    setPattern(m_kernel.block() + m_pattern);
    enable(m_kernel.read<uint32_t>(m_time), m_kernel.block() + m_lines);
}
