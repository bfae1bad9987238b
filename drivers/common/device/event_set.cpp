#include "drivers/common/device/event_set.h"

#include <algorithm>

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

bool EventSet::contains(EventId id) const
{
    return std::ranges::any_of(m_spec.rows, [id](const EventRow& row) { return row.has(id); });
}

std::optional<uint32_t> EventSet::position(EventId id) const
{
    for (const auto rows : {m_spec.rows, m_spec.others}) {
        for (const EventRow& row : rows) {
            if (row.has(id)) {
                return row.word + uint32_t(id - row.id) / row.idStep * row.wordStep;
            }
        }
    }
    return std::nullopt;
}

uint32_t EventSet::wordOf(EventId id) const
{
    const std::optional<uint32_t> word = position(id);
    return word ? m_spec.words + *word * uint32_t(sizeof(uint32_t)) : 0;
}
