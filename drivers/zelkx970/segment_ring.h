// The acquisition of a KX-970 as its client reads it. The card keeps the samples in memory of its own; they
// reach the ring as room comes free there. Marks tell what happened between the samples.
#ifndef SEGMENT_RING_H
#define SEGMENT_RING_H

#include "drivers/common/clocked/record_ring.h"
#include "drivers/common/device/mapping.h"

class SegmentRing : public RecordRing {
public:
    using RecordRing::RecordRing;

    Unread unreadAtStop() const override;
    void completeStatus(EventStatus& status) const override;
    void take(uint32_t count) override;
    ErrorCode recordProblem() const override;
    double startTime() const override;
    // Only the kernel driver knows of any.
    uint32_t tellLost() override { return overrunCount(); }

    bool makeMarkBuffer(uintptr_t& address) override;
    uint32_t copyMarks(uint32_t samples, std::span<DataMark> marks) const override;

private:
    uint64_t overwritten(uint64_t, uint64_t) const override { return 0; } // the card waits for room
    bool isActive(const Record& record) const;
    bool stopsByTrigger() const;
    uint32_t markCount(uint32_t samples) const; // among the next ones
    void takeMarks(const Record& record, uint32_t samples);
    const DataMark& markAt(uint32_t position) const;

    template <class Field = uint32_t>
    Field fieldOf(const Record& record, uint32_t offset) const
    {
        return m_kernel.read<Field>(record.address + offset);
    }

    Mapping m_marks;
};

#endif
