// An acquisition that comes as records. The kernel driver lets one grow, closes it and goes on to the next;
// the client reads them one after the other.
#ifndef RECORD_RING_H
#define RECORD_RING_H

#include "drivers/common/clocked/ring_progress.h"
#include "drivers/common/device/time_base.h"

// An entry of the table in which the kernel driver describes each record. Where the card tells the time, it
// begins with a stamp of 56 bits.
struct RecordLayout {
    uint32_t size;
    uint32_t flags;
    uint32_t closed;  // the flags of a record that the kernel driver has closed
    uint32_t offset;  // of the next unread sample in the ring of samples
    uint32_t written; // samples
    uint32_t read;
    uint32_t countSize; // of these two, in bytes
};

// The usual ones
constexpr RecordLayout kPlainRecord = {
    .size = 24, .flags = 0, .closed = 0x6, .offset = 4, .written = 8, .read = 16, .countSize = 8};
constexpr RecordLayout kStampedRecord = {
    .size = 28, .flags = 4, .closed = 0x18000000, .offset = 8, .written = 12, .read = 20, .countSize = 8};

// Fields of the shared block
struct RecordRingLayout {
    uint32_t table;
    uint32_t entries = 1024; // of the table
    RecordLayout record;
    TimeBaseSpec timeBase = {}; // of the stamps
    uint32_t current;           // index of the record that the client reads
    uint32_t last = 0;          // and of the one that grows, unless that follows from the next word
    uint32_t recordCount;       // that are complete
    uint32_t hold = 0;          // while this is not 0, a growing record gives no samples
    uint32_t unit = 0;          // a growing record gives samples up to a multiple of this
    uint32_t position = 0;      // where the kernel driver writes next: a status counts up to there
    uint32_t stopCount = 0;     // unless it holds 0: the most samples that are left at the end
};

class RecordRing : public RingProgress {
public:
    RecordRing(DaqKernStub& kernel, const BufferedInputSpec& spec, const RecordRingLayout& layout)
        : RingProgress(kernel, spec)
        , m_ring(layout)
        , m_layout(layout.record)
    {
    }

    Unread unread() const override { return unreadUpTo(length()); }
    Unread unreadAtStop() const override;
    void completeStatus(EventStatus& status) const override;
    Read read(uint32_t wanted) const override; // stays within one record
    void restart(RunMode mode) override;
    uint64_t samplesRead() const override { return current().read; }
    double startTime() const override;

protected:
    struct Record {
        uint32_t address;
        uint32_t flags;
        bool closed;
        uint32_t offset; // of the first unread sample
        uint64_t read;
        uint64_t unread;
    };
    uint32_t index(uint32_t field) const { return m_kernel.read<uint32_t>(field) % m_ring.entries; }
    uint32_t next(uint32_t index) const { return (index + 1) % m_ring.entries; }
    Record record(uint32_t index) const;
    Record current() const;
    uint64_t allUnread() const override;
    void pass(uint64_t samples) override;

    // The client has read so many samples of its record, or is done with it.
    virtual void advance(Record& record, uint64_t count);
    void leaveRecord();

    const RecordRingLayout& m_ring;
    const RecordLayout& m_layout;

private:
    template <class Count>
    uint64_t sum(Count count) const;
    Unread unreadUpTo(uint32_t limit) const;
    uint32_t unreadUpToPosition(uint32_t offset) const;
    uint32_t growingIndex() const { return index(m_ring.last != 0 ? m_ring.last : m_ring.recordCount); }
    uint64_t ready(const Record& record) const;
    bool isHeld(const Record& record) const;

    // What a count of 32 bits has lost in the client's record by starting again at 0.
    uint64_t m_countBase = 0;
};

#endif
