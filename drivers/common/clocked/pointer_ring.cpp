#include "drivers/common/clocked/pointer_ring.h"

namespace {

constexpr double kMicroseconds = 1e6;

} // namespace

// The kernel driver moves its position before it says that it has wrapped, so we read them the other way
// round: a position from before the ring's end would else make the whole ring look new.
RingProgress::Unread PointerRing::unread() const
{
    const bool running = m_kernel.read<uint32_t>(m_spec.state.state) == Running;
    const bool wrapped = m_kernel.read<uint32_t>(m_ring.wrapped) != 0;
    const uint32_t written = m_kernel.read<uint32_t>(m_ring.written);
    const uint32_t taken = m_kernel.read<uint32_t>(m_ring.taken);
    if (wrapped) {
        return {taken < written ? written - taken : written + length() - taken, taken};
    }
    const uint32_t count = written - std::min(written, taken);
    if (!running || !m_mostWritten) {
        return {count, taken};
    }
    // In between, the ring looks empty. What the client has heard of is still there, and it may take that.
    const uint64_t read = samplesRead();
    m_mostWritten = std::max(*m_mostWritten, read + count);
    return {uint32_t(*m_mostWritten - read), taken};
}

RingProgress::Read PointerRing::read(uint32_t wanted) const
{
    const Unread now = unread();
    return {std::min(wanted, now.count), now.offset, false};
}

// A client may take samples that a card does not report yet.
void PointerRing::take(uint32_t count)
{
    const Unread now = PointerRing::unread();
    const uint32_t ringLength = length();
    uint32_t taken = now.offset + std::min(count, now.count);
    if (ringLength != 0 && taken >= ringLength) {
        taken %= ringLength;
        m_kernel.clearFlag(m_ring.wrapped);
        passRounds(1);
    }
    m_kernel.store(m_ring.taken, taken);
}

// The client keeps its position and goes on in the newest round that has come past it. That the kernel driver
// is more than one round ahead, only its report of the overrun tells.
uint64_t PointerRing::skipLost()
{
    const uint32_t overrunPending = m_spec.state.events + sizeof(uint32_t);
    const bool reported = m_kernel.read<uint32_t>(overrunPending) != 0;
    const uint64_t lost = reported ? overrunCount() : 0;
    if (reported) {
        m_kernel.clearFlag(overrunPending);
    }
    const uint64_t ringLength = length();
    if (m_kernel.read<uint32_t>(m_ring.wrapped) == 0 || ringLength == 0) {
        return 0;
    }
    const uint32_t written = m_kernel.read<uint32_t>(m_ring.written);
    const uint32_t taken = m_kernel.read<uint32_t>(m_ring.taken);
    const uint64_t behind = ringLength + lost + taken;
    uint64_t rounds = std::max<uint64_t>(1, (behind - std::min<uint64_t>(behind, written)) / ringLength);
    if (taken < written) {
        m_kernel.clearFlag(m_ring.wrapped);
    } else {
        rounds--; // the samples from here on are still those of the round before
    }
    if (rounds != 0) {
        passRounds(rounds);
    }
    return rounds * ringLength;
}

void PointerRing::restart()
{
    m_rounds = 0;
    m_mostWritten = 0;
}

void PointerRing::passRounds(uint64_t rounds)
{
    m_rounds += rounds;
    postponeRoundStart(double(rounds) * length() / (channelCount() * rate()));
}

uint64_t PointerRing::samplesRead() const
{
    return m_rounds * length() + m_kernel.read<uint32_t>(m_ring.taken);
}

double PointerRing::startTime() const
{
    return roundStart() + m_kernel.read<uint32_t>(m_ring.taken) / (channelCount() * rate());
}

double PointerRing::roundStart() const
{
    return double(m_kernel.read<uint64_t>(m_ring.startTime)) / kMicroseconds;
}

void PointerRing::postponeRoundStart(double seconds)
{
    m_kernel.store(m_ring.startTime,
                   m_kernel.read<uint64_t>(m_ring.startTime) + uint64_t(seconds * kMicroseconds));
}
