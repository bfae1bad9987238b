#include "drivers/zelkoda/fused/scan_window.h"

namespace KodaFused {

uint32_t countEnabled(std::span<const uint8_t> table)
{
    return uint32_t(std::ssize(table) - std::ranges::count(table, 0));
}

uint32_t firstEnabled(std::span<const uint8_t> table)
{
    const auto first = std::ranges::find_if(table, [](uint8_t entry) { return entry != 0; });
    return first != table.end() ? uint32_t(first - table.begin()) : 0;
}

ScanWindow::ScanWindow(const Children& children, Side side)
    : m_children(children)
    , m_side(side)
{
    if (!children.empty()) {
        enableRun();
    }
}

ErrorCode ScanWindow::startProperty(const PropertyAccess& access)
{
    if (access.reads()) {
        return access.answer(effectiveStart());
    }
    if (ErrorCode refusal = access.take(m_start)) {
        return refusal;
    }
    enableRun();
    return m_start < m_children.items() ? Success : WarningPropValueOutOfRange;
}

ErrorCode ScanWindow::countProperty(const PropertyAccess& access)
{
    if (access.reads()) {
        return access.answer(countEnabled(m_enabled));
    }
    if (ErrorCode refusal = access.take(m_count)) {
        return refusal;
    }
    enableRun();
    return m_count != 0 && m_count == effectiveCount() ? Success : WarningPropValueOutOfRange;
}

ErrorCode ScanWindow::tableProperty(const PropertyAccess& access)
{
    if (access.reads()) {
        return access.answer(m_enabled.data(), m_children.items());
    }
    if (ErrorCode refusal = access.take(m_enabled.data(), m_children.items())) {
        return refusal;
    }
    for (uint32_t item = 0; item < m_children.items(); item++) {
        m_enabled[item] = canScan(item) ? m_enabled[item] : 0;
    }
    m_start = firstEnabled(m_enabled);
    settle();
    return Success;
}

std::span<const uint8_t> ScanWindow::sliceOf(const Child& child) const
{
    return std::span(m_enabled).subspan(child.first, child.items(m_side));
}

bool ScanWindow::canScan(uint32_t item) const
{
    const Child* const child = m_children.holderOf(item);
    return child && item - child->first < child->items(m_side);
}

// The start stays with its child when that has anything to scan, else it moves on, if need be to the end.
uint32_t ScanWindow::effectiveStart() const
{
    const uint32_t start = m_start % m_children.items();
    for (const Child& child : m_children) {
        if (start < child.end() && child.items(m_side) != 0) {
            return std::clamp(start, child.first, child.first + child.items(m_side) - 1);
        }
    }
    return m_children.items();
}

// The run ends before the first item that cannot be scanned.
uint32_t ScanWindow::effectiveCount() const
{
    const uint32_t start = effectiveStart();
    uint32_t count = 0;
    while (count < std::max(1u, m_count) && canScan(start + count)) {
        count++;
    }
    return count;
}

void ScanWindow::enableRun()
{
    m_enabled.assign(m_children.items(), 0);
    std::fill_n(m_enabled.data() + effectiveStart(), effectiveCount(), 1);
}

} // namespace KodaFused
