#include "drivers/common/device/module_part.h"

#include "drivers/common/device/device_module.h"

ModulePart::ModulePart(DeviceModule& device)
    : m_kernel(device.kernel())
    , m_registers(device.registers())
{
}

ErrorCode ModulePart::notify(const PropertyAccess& access, ErrorCode result)
{
    if (!ZelFailed(result) && access.notifies()) {
        m_kernel.triggerEvent();
    }
    return result;
}
