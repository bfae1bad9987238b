#include "drivers/common/ring_progress.h"

#include <algorithm>

namespace {

constexpr double kMicroseconds = 1e6;
constexpr double kSlowest = 0.01; // samples a second, slower than any card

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
            return {written - taken, taken};
        }
        const bool wrapped = m_kernel.read<uint32_t>(m_ring.wrapped) != 0;
        return {wrapped ? written + length() - taken : 0, taken};
    }

    void take(uint32_t count) override
    {
        const Unread now = unread();
        const uint32_t ringLength = length();
        uint32_t taken = now.offset + std::min(count, now.count);
        if (ringLength != 0 && taken >= ringLength) {
            taken %= ringLength;
            m_kernel.store<uint32_t>(m_ring.wrapped, 0);
            const uint64_t round = uint64_t(ringLength / sampleRate() * kMicroseconds);
            m_kernel.store(m_ring.startTime, m_kernel.read<uint64_t>(m_ring.startTime) + round);
        }
        m_kernel.store(m_ring.taken, taken);
    }

    void skipLost() override { m_kernel.clearFlag(m_ring.wrapped); }

    double startTime() const override
    {
        return double(m_kernel.read<uint64_t>(m_ring.startTime)) / kMicroseconds +
               m_kernel.read<uint32_t>(m_ring.taken) / sampleRate();
    }

private:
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

    Unread unread() const override
    {
        const uint32_t last = index(m_ring.last);
        uint64_t count = 0;
        for (uint32_t i = index(m_ring.current);; i = (i + 1) % kRecords) {
            count += ready(record(i));
            if (i == last) {
                break;
            }
        }
        return {uint32_t(std::min<uint64_t>(count, length())), record(index(m_ring.current)).offset};
    }

    void take(uint32_t count) override
    {
        const uint32_t current = index(m_ring.current);
        Record now = record(current);
        advance(current, now, std::min<uint64_t>(count, now.unread()));
        if (now.closed && now.unread() == 0) {
            m_kernel.store(m_ring.current, (current + 1) % kRecords);
        }
    }

    void skipLost() override
    {
        const uint32_t current = index(m_ring.current);
        Record now = record(current);
        if (now.unread() > length()) {
            advance(current, now, now.unread() - length());
        }
    }

    bool endsRecord(uint32_t& count) const override
    {
        const Record now = record(index(m_ring.current));
        if (count < now.unread()) {
            return false;
        }
        count = uint32_t(now.unread());
        return now.closed;
    }

    uint32_t recordCount() const override { return m_kernel.read<uint32_t>(m_ring.recordCount); }

private:
    static constexpr uint32_t kRecords = 1024;

    struct Record {
        bool closed;
        uint32_t offset;
        uint64_t written;
        uint64_t read;

        uint64_t unread() const { return written > read ? written - read : 0; }
    };

    uint32_t index(uint32_t field) const { return m_kernel.read<uint32_t>(field) % kRecords; }
    uint32_t address(uint32_t index) const { return m_ring.records + index * m_layout.size; }

    Record record(uint32_t index) const
    {
        const uint32_t start = address(index);
        return {(m_kernel.read<uint32_t>(start + m_layout.flags) & m_layout.closed) != 0,
                m_kernel.read<uint32_t>(start + m_layout.offset),
                m_kernel.read<uint64_t>(start + m_layout.written),
                m_kernel.read<uint64_t>(start + m_layout.read)};
    }

    // Samples of a record that may be read. One that still grows can be kept back, whole or in part.
    uint64_t ready(const Record& record) const
    {
        if (record.closed || m_ring.unit == 0) {
            return record.unread();
        }
        const uint32_t unit = m_kernel.read<uint32_t>(m_ring.unit);
        const bool held = m_ring.hold != 0 && m_kernel.read<uint32_t>(m_ring.hold) != 0;
        return held || unit == 0 ? 0 : record.unread() / unit * unit;
    }

    void advance(uint32_t index, Record& record, uint64_t count)
    {
        const uint32_t ringLength = length();
        if (ringLength == 0) {
            return;
        }
        record.offset = uint32_t((record.offset + count) % ringLength);
        record.read += count;
        m_kernel.store(address(index) + m_layout.offset, record.offset);
        m_kernel.store(address(index) + m_layout.read, record.read);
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

double RingProgress::sampleRate() const
{
    const uint32_t settings = m_spec.state.settings;
    const uint32_t channels = m_kernel.read<uint32_t>(settings + m_spec.settings.scanCount);
    const double rate = m_kernel.read<double>(settings + m_spec.settings.rate);
    return std::max(kSlowest, channels * rate);
}
