#include "drivers/common/digital/pci_lines.h"

namespace {

constexpr uint32_t kOutputReserve = 16384; // bytes that an endless ring has beyond one section

} // namespace

RingProgress::Unread LimitedRecords::unread() const
{
    const Unread unread = RecordRing::unread();
    return {uint32_t(std::min<uint64_t>(unread.count, allUnread())), unread.offset};
}

uint64_t LimitedRecords::allUnread() const
{
    // 64 bits before the table of records; unless they hold 0: the bytes of a finite acquisition
    const auto limit = m_kernel.read<uint64_t>(m_ring.table - sizeof(uint64_t));
    const uint64_t unread = RecordRing::allUnread();
    return limit != 0 ? std::min(unread, limit - std::min(limit, samplesRead())) : unread;
}

ErrorCode PciLines::accessProperty(const PropertyAccess& access)
{
    const bool isLimited = access.id == CFG_DoPortSectionLength || access.id == CFG_DoPortCycles;
    if (!isLimited || access.reads()) {
        return BufferedDioModule::accessProperty(access);
    }
    uint32_t value;
    if (ErrorCode result = access.take(value)) {
        return result;
    }
    if (access.id == CFG_DoPortCycles) {
        return value == 1 ? Success : WarningPropValueNotSpted;
    }
    const uint32_t sectionLength = m_outputSpec.settings.sectionLength;
    m_output.settings().set(sectionLength, inFours(value));
    return m_output.written(access, sectionLength,
                            inFours(value) == value ? Success : WarningPropValueConflict);
}

uint64_t PciLines::leastOutputRing(uint64_t section) const
{
    return section + kOutputReserve;
}
