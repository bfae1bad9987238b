// An acquisition in which the kernel driver and the client each move a position around the ring.
#ifndef POINTER_RING_H
#define POINTER_RING_H

#include "drivers/common/clocked/ring_progress.h"

struct PointerRingLayout {
    uint32_t written;
    uint32_t taken;
    uint32_t wrapped;   // not 0 when the kernel driver has passed the ring's end and the client has not
    uint32_t startTime; // of the ring's first sample in the client's round: microseconds, 64 bits
};

class PointerRing : public RingProgress {
public:
    PointerRing(DaqKernStub& kernel, const BufferedInputSpec& spec, const PointerRingLayout& layout)
        : RingProgress(kernel, spec)
        , m_ring(layout)
    {
    }

    Unread unread() const override;
    Read read(uint32_t wanted) const override;
    void take(uint32_t count) override;
    void restart(RunMode mode) override;
    uint64_t samplesRead() const override { return m_passed; }
    double startTime() const override;

protected:
    // The field `startTime`, in seconds
    virtual double roundStart() const;
    virtual void postponeRoundStart(double seconds);

    const PointerRingLayout& m_ring;

private:
    uint64_t allUnread() const override;
    void pass(uint64_t samples) override;
    uint64_t roundsAhead() const;

    // Samples of the run that the kernel driver has told of; none for those who only watch another's run.
    mutable std::optional<uint64_t> m_mostWritten;
};

#endif
