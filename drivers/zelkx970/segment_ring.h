// The acquisition of a KX-970 as its client reads it. The card keeps the samples in memory of its own; they
// reach the ring as room comes free there. Marks tell what happened between the samples.
#ifndef SEGMENT_RING_H
#define SEGMENT_RING_H

#include "drivers/common/clocked/record_ring.h"
#include "drivers/common/device/mapping.h"

class SegmentRing : public RecordRing {
public:
    static std::unique_ptr<RingProgress> make(DaqKernStub& kernel, const BufferedInputSpec& spec)
    {
        return std::make_unique<SegmentRing>(kernel, spec);
    }

    using RecordRing::RecordRing;

    Unread unreadAtStop() const override;
    void take(uint32_t count) override;
    void skipLost() override {} // nothing is written over
    ErrorCode recordProblem() const override;
    double startTime() const override;

    bool makeMarkBuffer(uintptr_t& address) override;
    uint32_t markCount(uint32_t samples) const override;
    void copyMarks(DataMark* marks, uint32_t count) const override;

private:
    bool isActive(const Record& record) const;
    bool stopsByTrigger() const;
    void takeMarks(const Record& record, uint32_t samples);
    const DataMark& markAt(uint32_t position) const;

    uint32_t setting(uint32_t offset) const
    {
        return m_kernel.read<uint32_t>(m_spec.state.settings + offset);
    }
    template <class Field = uint32_t>
    Field read(const Record& record, uint32_t offset) const
    {
        return m_kernel.read<Field>(record.address + offset);
    }

    Mapping m_marks;
};

#endif
