#include "sim/modules/freezing_lines.h"

#include "linux/ioctls.h"
#include "sim/card.h"
#include "sim/machine_lock.h"

namespace sim {

FreezingLines::FreezingLines(Card& card, const DigitalLinesModel& model, uint32_t enabledAt)
    : DigitalLines(card, model)
    , m_enabledAt(enabledAt)
{
}

void FreezingLines::setFreezeSignal(bool active)
{
    MachineLock lock;
    holdOutputs();
    m_signal = active;
    watchInputs();
}

size_t FreezingLines::argumentSize(uint32_t request, uintptr_t argument) const
{
    return request == IOCTL_DIO_EXEC_DOFRZ ? 12 : DigitalLines::argumentSize(request, argument);
}

int FreezingLines::serve(const Request& request)
{
    enum Command : uint32_t { Enable = 0, Disable = 1, Poll = 2 };
    if (request.number != IOCTL_DIO_EXEC_DOFRZ) {
        return DigitalLines::serve(request);
    }
    const uint32_t command = request.get<uint32_t>(0);
    if (command == Poll) {
        return m_signal ? EBUSY : 0;
    }
    holdOutputs();
    m_card.block.set(m_enabledAt, uint32_t(command == Enable));
    watchInputs();
    return 0;
}

bool FreezingLines::isFrozen() const
{
    return m_signal && m_card.block.get<uint32_t>(m_enabledAt) != 0;
}

void FreezingLines::holdOutputs()
{
    for (uint32_t port = 0; port < model().outputs.count; port++) {
        m_held[port] = outputs(port);
    }
}

} // namespace sim
