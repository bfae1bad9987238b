// The watchdog of a USB module's digital outputs: when the host stays silent for too long, the module puts
// the chosen lines into a pattern. Programs set it with four properties of the device.
#ifndef WATCHDOG_H
#define WATCHDOG_H

#include "drivers/common/device/module_part.h"

// The kernel driver keeps the settings in the block: enabled lines, pattern, then the time.
struct WatchdogSpec {
    uint32_t settings;
    uint32_t width; // bytes of a set of lines
};

class Watchdog final : public ModulePart {
public:
    Watchdog(DeviceModule& device, const WatchdogSpec& spec);

    ErrorCode accessDeviceProperty(const PropertyAccess& access) override;
    void restoreProtection() override;

private:
    enum Command : uint32_t { SetEnable = 0, SetPattern = 2, GetFlag = 3, ClearFlag = 4 };
    struct Request;

    ErrorCode sendLines(Command command, const uint8_t* lines, uint32_t time = 0);
    ErrorCode accessFlag(const PropertyAccess& access);

    const uint32_t m_width;
    const uint32_t m_lines; // offsets in the block
    const uint32_t m_pattern;
    const uint32_t m_time;
};

#endif
