#include "drivers/zelkoda/fused/children.h"

namespace KodaFused {

void Children::add(Child child)
{
    child.first = items();
    m_children.push_back(child);
    m_sampleSize = std::max(m_sampleSize, child.sampleSize);
}

const Child* Children::holderOf(uint32_t item) const
{
    const auto holder =
        std::ranges::find_if(m_children, [&](const Child& child) { return item < child.end(); });
    return holder != end() ? &*holder : nullptr;
}

bool Children::contains(uint32_t start, uint32_t count) const
{
    return start < items() && count <= items() - start;
}

ErrorCode Children::fitRead(uint32_t& start, uint32_t& count) const
{
    if (contains(start, count)) {
        return Success;
    }
    start %= items();
    count = std::min(count, items() - start);
    return WarningParamOutOfRange;
}

} // namespace KodaFused
