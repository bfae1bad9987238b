#include "drivers/common/clocked/record_ring.h"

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

} // namespace

std::unique_ptr<RingProgress> RingProgress::make(DaqKernStub& kernel, const BufferedInputSpec& spec)
{
    if (spec.progress) {
        return spec.progress(kernel, spec);
    }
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
