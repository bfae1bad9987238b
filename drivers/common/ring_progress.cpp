#include "drivers/common/ring_progress.h"

#include <algorithm>

namespace {

constexpr double kMicroseconds = 1e6;
constexpr double kSlowest = 1e-4; // scans a second, slower than any card

// The kernel driver and the client each move a position around the ring.
class PointerRing : public RingProgress {
public:
    PointerRing(DaqKernStub& kernel, const BufferedInputSpec& spec)
        : RingProgress(kernel, spec)
    {
    }

    Unread unread() const override
    {
        const uint32_t written = m_kernel.read<uint32_t>(m_ring.written);
        const uint32_t taken = m_kernel.read<uint32_t>(m_ring.taken);
        if (taken < written) {
            return {wholeUnits(written - taken), taken};
        }
        const bool wrapped = m_kernel.read<uint32_t>(m_ring.wrapped) != 0;
        return {wrapped ? wholeUnits(written + length() - taken) : 0, taken};
    }

    void take(uint32_t count) override
    {
        const Unread now = unread();
        const uint32_t ringLength = length();
        uint32_t taken = now.offset + std::min(count, now.count);
        if (ringLength != 0 && taken >= ringLength) {
            taken %= ringLength;
            followKernel();
        }
        m_kernel.store(m_ring.taken, taken);
    }

    // What the kernel driver writes over belongs to the round before.
    void skipLost() override
    {
        if (m_kernel.read<uint32_t>(m_ring.wrapped) != 0) {
            followKernel();
        }
    }

    double startTime() const override
    {
        return roundStart() + m_kernel.read<uint32_t>(m_ring.taken) / sampleRate();
    }

private:
    // Into the next round
    void followKernel()
    {
        m_kernel.clearFlag(m_ring.wrapped);
        const double round = length() / sampleRate();
        if (m_ring.startTime != 0) {
            m_kernel.store(m_ring.startTime,
                           m_kernel.read<uint64_t>(m_ring.startTime) + uint64_t(round * kMicroseconds));
        } else {
            m_kernel.store(m_ring.startSeconds, roundStart() + round);
        }
    }

    // When the ring's first sample was taken, in seconds
    double roundStart() const
    {
        if (m_ring.startTime != 0) {
            return double(m_kernel.read<uint64_t>(m_ring.startTime)) / kMicroseconds;
        }
        const double known = m_kernel.read<double>(m_ring.startSeconds);
        return known != 0 ? known : hostTime(m_ring.timeStamp, m_kernel.read<uint64_t>(m_ring.startTicks));
    }

    uint32_t wholeUnits(uint32_t count) const
    {
        if (m_ring.unit == 0 || m_kernel.read<uint32_t>(m_ring.anyCount) != 0) {
            return count;
        }
        const uint32_t unit = m_kernel.read<uint32_t>(m_ring.unit);
        return unit == 0 ? 0 : count / unit * unit;
    }

    const PointerRingLayout& m_ring = m_spec.pointers;
};

// The acquisition comes as records. The kernel driver lets one grow, closes it and goes on to the next; the
// client reads them one after the other.
class RecordRing : public RingProgress {
public:
    RecordRing(DaqKernStub& kernel, const BufferedInputSpec& spec)
        : RingProgress(kernel, spec)
    {
    }

    Unread unread() const override { return unreadUpTo(length()); }

    Unread unreadAtStop() const override
    {
        const uint32_t limit = m_ring.stopCount != 0 ? m_kernel.read<uint32_t>(m_ring.stopCount) : 0;
        return unreadUpTo(limit != 0 ? std::min(limit, length()) : length());
    }

    void take(uint32_t count) override
    {
        const uint32_t current = index(m_ring.current);
        Record now = record(current);
        if (m_ring.available != 0) {
            m_kernel.lowerCounter(m_ring.available, count);
        }
        advance(current, now, std::min(count, now.unread));
        if (now.closed && now.unread == 0) {
            m_kernel.store(m_ring.current, (current + 1) % kRecords);
        }
    }

    void skipLost() override
    {
        const uint32_t current = index(m_ring.current);
        Record now = record(current);
        if (now.unread > length()) {
            advance(current, now, now.unread - length());
        }
    }

    bool endsRecord(uint32_t& count) const override
    {
        const uint32_t current = index(m_ring.current);
        const Record now = record(current);
        const uint32_t end = m_ring.endCount != 0 ? m_kernel.read<uint32_t>(m_ring.endCount) : 0;
        if (count < now.unread) {
            return end != 0 && samplesRead(current) + count >= end;
        }
        count = now.unread;
        if (m_ring.wholeScans && !now.closed && m_kernel.read<uint32_t>(m_spec.state.state) == Running) {
            count -= count % channelCount();
        }
        return now.closed || (end != 0 && samplesRead(current) + count >= end);
    }

    uint32_t recordCount() const override { return m_kernel.read<uint32_t>(m_ring.recordCount); }

    double startTime() const override
    {
        const TimeStampLayout& stamp = m_ring.timeStamp;
        if (stamp.tick == 0) {
            return 0;
        }
        const uint32_t current = index(m_ring.current);
        const uint64_t scans = samplesRead(current) / channelCount();
        return hostTime(stamp, m_kernel.read<uint64_t>(address(current)) & kStampBits) +
               double(scans) / rate();
    }

private:
    static constexpr uint32_t kRecords = 1024;
    static constexpr uint64_t kStampBits = 0xFFFFFFFFFFFFFF;

    struct Record {
        bool closed;
        uint32_t offset;
        uint32_t unread;
    };

    uint32_t index(uint32_t field) const { return m_kernel.read<uint32_t>(field) % kRecords; }
    uint32_t address(uint32_t index) const { return m_ring.records + index * m_layout.size; }

    // The flags first: they are set when the counts are final. Of the counts, the low halves will do.
    Record record(uint32_t index) const
    {
        const uint32_t start = address(index);
        const uint32_t flags = m_kernel.read<uint32_t>(start + m_layout.flags);
        const uint32_t read = m_kernel.read<uint32_t>(start + m_layout.read);
        return {(flags & m_layout.closed) != 0, m_kernel.read<uint32_t>(start + m_layout.offset),
                m_kernel.read<uint32_t>(start + m_layout.written) - read};
    }

    uint64_t samplesRead(uint32_t index) const
    {
        const uint32_t field = address(index) + m_layout.read;
        return m_layout.shortCounts ? m_kernel.read<uint32_t>(field) : m_kernel.read<uint64_t>(field);
    }

    Unread unreadUpTo(uint32_t limit) const
    {
        const uint32_t current = index(m_ring.current);
        const Record now = record(current);
        if (m_ring.available != 0) {
            return {std::min(m_kernel.read<uint32_t>(m_ring.available), limit), now.offset};
        }
        if (m_ring.position != 0 && now.unread < limit) {
            const uint32_t position = m_kernel.read<uint32_t>(m_ring.position);
            const bool beyondEnd = position <= now.offset && now.unread != 0;
            return {beyondEnd ? position + length() - now.offset
                              : std::max(position, now.offset) - now.offset,
                    now.offset};
        }
        const uint32_t last = m_ring.last != 0 ? index(m_ring.last) : current;
        uint64_t count = ready(now);
        for (uint32_t i = current; i != last;) {
            i = (i + 1) % kRecords;
            count += ready(record(i));
        }
        return {uint32_t(std::min<uint64_t>(count, limit)), now.offset};
    }

    // Samples of a record that may be read. One that still grows can be kept back, whole or in part.
    uint32_t ready(const Record& record) const
    {
        if (record.closed || m_ring.unit == 0) {
            return record.unread;
        }
        const uint32_t unit = m_kernel.read<uint32_t>(m_ring.unit);
        const bool held = m_ring.hold != 0 && m_kernel.read<uint32_t>(m_ring.hold) != 0;
        return held || unit == 0 ? 0 : record.unread / unit * unit;
    }

    void advance(uint32_t index, Record& record, uint32_t count)
    {
        const uint32_t ringLength = length();
        if (ringLength == 0) {
            return;
        }
        record.unread -= count;
        record.offset = uint32_t((uint64_t(record.offset) + count) % ringLength);
        m_kernel.store(address(index) + m_layout.offset, record.offset);
        const uint64_t read = samplesRead(index) + count;
        m_kernel.store(address(index) + m_layout.read, &read, m_layout.shortCounts ? 4 : 8);
    }

    const RecordRingLayout& m_ring = m_spec.records;
    const RecordLayout& m_layout = m_ring.record;
};

} // namespace

std::unique_ptr<RingProgress> RingProgress::make(DaqKernStub& kernel, const BufferedInputSpec& spec)
{
    if (spec.pointers.written != 0) {
        return std::make_unique<PointerRing>(kernel, spec);
    }
    return std::make_unique<RecordRing>(kernel, spec);
}

double RingProgress::hostTime(const TimeStampLayout& stamp, uint64_t ticks) const
{
    ticks -= m_kernel.read<uint64_t>(stamp.origin);
    return double(m_kernel.read<uint64_t>(stamp.hostTime)) / kMicroseconds + double(ticks) * stamp.tick;
}

uint32_t RingProgress::channelCount() const
{
    return std::max(1u, m_kernel.read<uint32_t>(m_spec.state.settings + m_spec.settings.scanCount));
}

double RingProgress::rate() const
{
    return std::max(kSlowest, m_kernel.read<double>(m_spec.state.settings + m_spec.settings.rate));
}
