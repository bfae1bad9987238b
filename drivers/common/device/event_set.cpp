#include "drivers/common/device/event_set.h"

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

std::optional<uint32_t> EventSet::position(EventId id) const
{
    for (const EventRow& row : m_spec.rows) {
        if (isInRow(id, row.id, row.count, row.idStep)) {
            return row.word + uint32_t(id - row.id) / row.idStep * row.wordStep;
        }
    }
    return std::nullopt;
}

uint32_t EventSet::wordOf(EventId id) const
{
    const std::optional<uint32_t> word = position(id);
    return word ? m_spec.words + *word * uint32_t(sizeof(uint32_t)) : 0;
}
