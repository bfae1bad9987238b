// An acquisition that comes as records. The kernel driver lets one grow, closes it and goes on to the next;
// the client reads them one after the other.
#ifndef RECORD_RING_H
#define RECORD_RING_H

#include "drivers/common/clocked/ring_progress.h"

class RecordRing : public RingProgress {
public:
    RecordRing(DaqKernStub& kernel, const BufferedInputSpec& spec)
        : RingProgress(kernel, spec)
        , m_ring(spec.records)
        , m_layout(spec.records.record)
    {
    }

    Unread unread() const override { return unreadUpTo(length()); }
    Unread unreadAtStop() const override;
    void take(uint32_t count) override;
    void skipLost() override;
    bool endsRecord(uint32_t& count) const override;
    uint32_t recordCount() const override { return m_kernel.read<uint32_t>(m_ring.recordCount); }
    double startTime() const override;

protected:
    struct Record {
        uint32_t address;
        bool closed;
        uint32_t offset; // of the first unread sample
        uint32_t unread;
    };
    uint32_t index(uint32_t field) const { return m_kernel.read<uint32_t>(field) % m_ring.size; }
    Record record(uint32_t index) const;
    Record current() const { return record(index(m_ring.current)); }
    uint64_t samplesRead(const Record& record) const;

    // The client has read so many samples of the record, or is done with it.
    void advance(Record& record, uint32_t count);
    void leaveRecord() { m_kernel.store(m_ring.current, (index(m_ring.current) + 1) % m_ring.size); }

    const RecordRingLayout& m_ring;
    const RecordLayout& m_layout;

private:
    Unread unreadUpTo(uint32_t limit) const;
    uint32_t ready(const Record& record) const;
};

#endif
