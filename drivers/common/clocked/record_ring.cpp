#include "drivers/common/clocked/record_ring.h"

#include <algorithm>

// The flags first: they are set when the counts are final.
RecordRing::Record RecordRing::record(uint32_t index) const
{
    Record record = {};
    record.address = m_ring.table + index * m_layout.size;
    record.flags = m_kernel.read<uint32_t>(record.address + m_layout.flags);
    record.closed = (record.flags & m_layout.closed) != 0;
    record.offset = m_kernel.read<uint32_t>(record.address + m_layout.offset);
    if (m_layout.countSize == sizeof(uint32_t)) { // these start again at 0 within a long run
        const auto read = m_kernel.read<uint32_t>(record.address + m_layout.read);
        record.read = read;
        record.unread =
            uint64_t(std::max(0, int32_t(m_kernel.read<uint32_t>(record.address + m_layout.written) - read)));
        return record;
    }
    record.read = m_kernel.read<uint64_t>(record.address + m_layout.read);
    const uint64_t written = m_kernel.readCounter(record.address + m_layout.written);
    record.unread = written - std::min(written, record.read);
    return record;
}

RecordRing::Record RecordRing::current() const
{
    Record now = record(index(m_ring.current));
    now.read += m_countBase;
    return now;
}

// ---------------------------------------------------------------------------------------------
// What there is to read

RingProgress::Unread RecordRing::unreadAtStop() const
{
    const uint32_t limit = m_ring.stopCount != 0 ? m_kernel.read<uint32_t>(m_ring.stopCount) : 0;
    return unreadUpTo(limit != 0 ? std::min(limit, length()) : length());
}

RingProgress::Unread RecordRing::unreadUpTo(uint32_t limit) const
{
    const Record now = current();
    if (m_ring.position != 0 && now.unread < limit) {
        return {unreadUpToPosition(now.offset), now.offset};
    }
    const uint64_t count = sum([this](const Record& waiting) { return ready(waiting); });
    return {uint32_t(std::min<uint64_t>(count, limit)), now.offset};
}

// The kernel driver moves its position and the counts of its records one after the other. Only what both show
// can be read.
uint32_t RecordRing::unreadUpToPosition(uint32_t offset) const
{
    const uint32_t position = m_kernel.read<uint32_t>(m_ring.position);
    const uint32_t distance = position > offset ? position - offset : position + length() - offset;
    return uint32_t(std::min<uint64_t>(distance, allUnread()));
}

// Over the client's record and those behind it.
template <class Count>
uint64_t RecordRing::sum(Count count) const
{
    const uint32_t last = growingIndex();
    uint64_t sum = 0;
    uint32_t i = index(m_ring.current);
    for (Record waiting = current();; waiting = record(i)) {
        sum += count(waiting);
        if (!waiting.closed || i == last) {
            return sum;
        }
        i = next(i);
    }
}

uint64_t RecordRing::allUnread() const
{
    return sum([this](const Record& waiting) { return isHeld(waiting) ? 0 : waiting.unread; });
}

// Samples of a record that may be read. One that still grows can be kept back, whole or in part.
uint64_t RecordRing::ready(const Record& record) const
{
    if (record.closed || m_ring.unit == 0) {
        return record.unread;
    }
    const uint32_t unit = m_kernel.read<uint32_t>(m_ring.unit);
    return isHeld(record) || unit == 0 ? 0 : upToWholeUnit(record.read, record.unread, unit);
}

bool RecordRing::isHeld(const Record& record) const
{
    return !record.closed && m_ring.hold != 0 && m_kernel.read<uint32_t>(m_ring.hold) != 0;
}

void RecordRing::completeStatus(EventStatus& status) const
{
    status.AiDataReady.RecordCount = m_kernel.read<uint32_t>(m_ring.recordCount);
}

RingProgress::Read RecordRing::read(uint32_t wanted) const
{
    const uint32_t ready = std::min(wanted, unread().count);
    const Record now = current();
    const auto count = uint32_t(std::min<uint64_t>(ready, now.unread));
    return {count, now.offset, now.closed && count != 0 && count == now.unread};
}

double RecordRing::startTime() const
{
    constexpr uint64_t kStampBits = 0xFFFFFFFFFFFFFF;
    if (m_ring.timeBase.hostTime == 0) {
        return 0;
    }
    const Record now = current();
    const uint64_t stamp = m_kernel.read<uint64_t>(now.address) & kStampBits;
    return m_ring.timeBase.hostTimeOf(stamp, m_kernel) + double(now.read / channelCount()) / rate();
}

// ---------------------------------------------------------------------------------------------
// Going on

// The records lie one behind the other in the ring: a client can take several there, and a later one writes
// over those before it.
void RecordRing::pass(uint64_t samples)
{
    Record now = current();
    const uint64_t part = std::min(samples, now.unread);
    advance(now, part);
    if (!now.closed || now.unread != 0) {
        return;
    }
    const bool isLast = index(m_ring.current) == growingIndex();
    leaveRecord();
    if (part < samples && !isLast) {
        pass(samples - part);
    }
}

void RecordRing::advance(Record& record, uint64_t count)
{
    const uint32_t ringLength = length();
    if (ringLength == 0) {
        return;
    }
    record.unread -= count;
    record.read += count;
    record.offset = uint32_t((record.offset + count) % ringLength);
    m_kernel.store(record.address + m_layout.offset, record.offset);
    m_kernel.store(record.address + m_layout.read, &record.read, m_layout.countSize);
    m_countBase = m_layout.countSize == sizeof(uint32_t) ? record.read & ~uint64_t(UINT32_MAX) : 0;
    m_passed += count;
}

void RecordRing::leaveRecord()
{
    m_kernel.store(m_ring.current, next(index(m_ring.current)));
    m_countBase = 0;
}

void RecordRing::restart(RunMode mode)
{
    RingProgress::restart(mode);
    m_countBase = 0;
}
