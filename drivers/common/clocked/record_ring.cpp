#include "drivers/common/clocked/record_ring.h"

#include <algorithm>

namespace {

constexpr uint64_t kStampBits = 0xFFFFFFFFFFFFFF;

} // namespace

RingProgress::Unread RecordRing::unreadAtStop() const
{
    const uint32_t limit = m_ring.stopCount != 0 ? m_kernel.read<uint32_t>(m_ring.stopCount) : 0;
    return unreadUpTo(limit != 0 ? std::min(limit, length()) : length());
}

void RecordRing::take(uint32_t count)
{
    Record now = current();
    if (m_ring.available != 0) {
        m_kernel.lowerCounter(m_ring.available, count);
    }
    advance(now, std::min(count, now.unread));
    if (now.closed && now.unread == 0) {
        leaveRecord();
    }
}

void RecordRing::skipLost()
{
    Record now = current();
    if (now.unread > length()) {
        advance(now, now.unread - length());
    }
}

bool RecordRing::endsRecord(uint32_t& count) const
{
    const Record now = current();
    const uint32_t end = m_ring.endCount != 0 ? m_kernel.read<uint32_t>(m_ring.endCount) : 0;
    if (count < now.unread) {
        return end != 0 && samplesRead(now) + count >= end;
    }
    count = now.unread;
    if (m_ring.wholeScans && !now.closed && m_kernel.read<uint32_t>(m_spec.state.state) == Running) {
        count -= count % channelCount();
    }
    return now.closed || (end != 0 && samplesRead(now) + count >= end);
}

double RecordRing::startTime() const
{
    const TimeStampLayout& stamp = m_ring.timeStamp;
    if (stamp.tick == 0) {
        return 0;
    }
    const Record now = current();
    const uint64_t scans = samplesRead(now) / channelCount();
    return hostTime(stamp, m_kernel.read<uint64_t>(now.address) & kStampBits) + double(scans) / rate();
}

// The flags first: they are set when the counts are final. Of the counts, the low halves will do.
RecordRing::Record RecordRing::record(uint32_t index) const
{
    const uint32_t address = m_ring.records + index * m_layout.size;
    const uint32_t flags = m_kernel.read<uint32_t>(address + m_layout.flags);
    const uint32_t read = m_kernel.read<uint32_t>(address + m_layout.read);
    return {address, (flags & m_layout.closed) != 0, m_kernel.read<uint32_t>(address + m_layout.offset),
            m_kernel.read<uint32_t>(address + m_layout.written) - read};
}

uint64_t RecordRing::samplesRead(const Record& record) const
{
    const uint32_t field = record.address + m_layout.read;
    return m_layout.shortCounts ? m_kernel.read<uint32_t>(field) : m_kernel.read<uint64_t>(field);
}

RingProgress::Unread RecordRing::unreadUpTo(uint32_t limit) const
{
    const uint32_t first = index(m_ring.current);
    const Record now = record(first);
    if (m_ring.available != 0) {
        return {std::min(m_kernel.read<uint32_t>(m_ring.available), limit), now.offset};
    }
    if (m_ring.position != 0 && now.unread < limit) {
        const uint32_t position = m_kernel.read<uint32_t>(m_ring.position);
        const bool beyondEnd = position <= now.offset && now.unread != 0;
        return {beyondEnd ? position + length() - now.offset : std::max(position, now.offset) - now.offset,
                now.offset};
    }
    const uint32_t last = m_ring.last != 0 ? index(m_ring.last) : first;
    uint64_t count = ready(now);
    for (uint32_t i = first; i != last;) {
        i = (i + 1) % m_ring.size;
        count += ready(record(i));
    }
    return {uint32_t(std::min<uint64_t>(count, limit)), now.offset};
}

// Samples of a record that may be read. One that still grows can be kept back, whole or in part.
uint32_t RecordRing::ready(const Record& record) const
{
    if (record.closed || m_ring.unit == 0) {
        return record.unread;
    }
    const uint32_t unit = m_kernel.read<uint32_t>(m_ring.unit);
    const bool held = m_ring.hold != 0 && m_kernel.read<uint32_t>(m_ring.hold) != 0;
    return held || unit == 0 ? 0 : record.unread / unit * unit;
}

void RecordRing::advance(Record& record, uint32_t count)
{
    const uint32_t ringLength = length();
    if (ringLength == 0) {
        return;
    }
    record.unread -= count;
    record.offset = uint32_t((uint64_t(record.offset) + count) % ringLength);
    m_kernel.store(record.address + m_layout.offset, record.offset);
    const uint64_t read = samplesRead(record) + count;
    m_kernel.store(record.address + m_layout.read, &read, m_layout.shortCounts ? 4 : 8);
}
