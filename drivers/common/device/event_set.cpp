#include "drivers/common/device/event_set.h"

ErrorCode EventSet::handle(EventId id, HANDLE& handle)
{
    handle = nullptr;
    if (!wordOf(id)) {
        return ErrorEventNotSpted;
    }
    handle = m_kernel.eventHandle(id);
    return handle ? Success : ErrorMemoryNotEnough;
}

ErrorCode EventSet::status(EventId id, EventStatus& status) const
{
    const uint32_t word = wordOf(id);
    if (!word) {
        return ErrorEventNotSpted;
    }
    status.General.lParam = m_kernel.read<uint32_t>(word);
    return Success;
}

ErrorCode EventSet::clear(EventId id)
{
    const uint32_t word = wordOf(id);
    if (!word) {
        return ErrorEventNotSpted;
    }
    m_kernel.clearFlag(word);
    return Success;
}

uint32_t EventSet::wordOf(EventId id) const
{
    for (const EventRow& row : m_spec.rows) {
        const uint32_t position = uint32_t(id) - uint32_t(row.id);
        if (position < row.count) {
            return m_spec.words + (row.word + position) * uint32_t(sizeof(uint32_t));
        }
    }
    return 0;
}
