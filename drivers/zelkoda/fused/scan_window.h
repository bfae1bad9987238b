// Which items a buffered function scans: a run of them from a start on, or any that a table enables.
#ifndef KODA_FUSED_SCAN_WINDOW_H
#define KODA_FUSED_SCAN_WINDOW_H

#include <span>

#include "drivers/common/device/property_access.h"
#include "drivers/zelkoda/fused/children.h"

namespace KodaFused {

uint32_t countEnabled(std::span<const uint8_t> table);
uint32_t firstEnabled(std::span<const uint8_t> table); // 0 when none is

// Start and count are kept as they were written, and read as they take effect.
class ScanWindow {
public:
    ScanWindow(const Children& children, Side side);

    ErrorCode startProperty(const PropertyAccess& access);
    ErrorCode countProperty(const PropertyAccess& access);
    ErrorCode tableProperty(const PropertyAccess& access);

    // The count is that of the enabled items from now on.
    void settle() { m_count = countEnabled(m_enabled); }
    // A byte for each of the child's items on this side, not 0 when it is enabled.
    std::span<const uint8_t> sliceOf(const Child& child) const;

private:
    bool canScan(uint32_t item) const;
    uint32_t effectiveStart() const;
    uint32_t effectiveCount() const;
    void enableRun();

    const Children& m_children;
    const Side m_side;
    uint32_t m_start = 0;
    uint32_t m_count = 1;
    std::vector<uint8_t> m_enabled;
};

} // namespace KodaFused

#endif
