#include "sim/modules/rv874_calibration.h"

#include "linux/ioctls.h"
#include "sim/card.h"
#include "sim/modules/analog_input.h"

namespace sim {

double Rv874Calibration::input(uint32_t channel, const Range& range, double atTerminal) const
{
    const double value = m_errors.inputs.applyTo(atTerminal, range.high - range.low);
    return trimmed(value, range, {2 * channel}, {2 * channel + 1});
}

size_t Rv874Calibration::argumentSize(uint32_t request, uintptr_t) const
{
    return request == IOCTL_AI_USB_CALI ? 12 : 0;
}

// {command, value, address of the reply}
int Rv874Calibration::serve(const Request& request)
{
    if (request.number != IOCTL_AI_USB_CALI) {
        return ENOTTY;
    }
    if (m_hangs) {
        return ETIMEDOUT;
    }
    const uint32_t command = request.get<uint16_t>(0);
    const Trim trim = {command & 0xF};
    uint32_t& reply = *reinterpret_cast<uint32_t*>(uintptr_t(request.get<uint64_t>(4)));
    switch (command - trim.number) {
    case 0x00:
        return runStorageCommand(0x70 + command - 6) ? 0 : EINVAL;
    case 0x30:
        m_measuring = true;
        setCode(trim, request.get<uint16_t>(2));
        reply = m_inputs->sample(trim.number / 2, m_card.clock.seconds()) & 0xFFFF;
        return 0;
    case 0xB0:
        reply = code(trim);
        return 0;
    default:
        return EINVAL;
    }
}

} // namespace sim
