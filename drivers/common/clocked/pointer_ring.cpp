#include "drivers/common/clocked/pointer_ring.h"

#include <math.h>

#include <algorithm>

namespace {

constexpr double kMicroseconds = 1e6;

} // namespace

// The rounds of the ring that the kernel driver has begun since the client's. That these are more than one,
// only its report of an overrun tells.
uint64_t PointerRing::roundsAhead() const
{
    const uint64_t ringLength = length();
    if (m_kernel.read<uint32_t>(m_ring.wrapped) == 0) {
        return 0;
    }
    if (!overrunReported() || ringLength == 0) {
        return 1;
    }
    const uint64_t written = m_kernel.read<uint32_t>(m_ring.written);
    const uint64_t taken = m_kernel.read<uint32_t>(m_ring.taken);
    const double ahead = double(ringLength) + overrunCount() + double(taken) - double(written);
    return std::max<uint64_t>(1, uint64_t(llround(ahead / double(ringLength))));
}

// The kernel driver moves its position before it says that it has wrapped, so we read them the other way
// round: a position from before the ring's end would else make the whole ring look new.
uint64_t PointerRing::allUnread() const
{
    const bool running = m_kernel.read<uint32_t>(m_spec.state.state) == Running;
    const uint64_t ahead = roundsAhead() * length();
    const uint32_t written = m_kernel.read<uint32_t>(m_ring.written);
    const uint32_t taken = m_kernel.read<uint32_t>(m_ring.taken);
    const uint64_t count = ahead + written - std::min<uint64_t>(ahead + written, taken);
    if (ahead != 0 || !running || !m_mostWritten) {
        return count;
    }
    // In between, the ring looks empty. What the client has heard of is still there, and it may take that.
    m_mostWritten = std::max(*m_mostWritten, m_passed + count);
    return *m_mostWritten - m_passed;
}

RingProgress::Unread PointerRing::unread() const
{
    return {uint32_t(std::min<uint64_t>(allUnread(), length())), m_kernel.read<uint32_t>(m_ring.taken)};
}

RingProgress::Read PointerRing::read(uint32_t wanted) const
{
    const Unread now = unread();
    return {std::min(wanted, now.count), now.offset, false};
}

// A client may take samples that a card does not report yet.
void PointerRing::take(uint32_t count)
{
    pass(std::min(count, PointerRing::unread().count));
}

void PointerRing::pass(uint64_t samples)
{
    const uint64_t ringLength = length();
    if (ringLength == 0) {
        return;
    }
    const uint64_t taken = m_kernel.read<uint32_t>(m_ring.taken) + samples;
    if (const uint64_t rounds = taken / ringLength; rounds != 0) {
        if (rounds >= roundsAhead()) {
            m_kernel.clearFlag(m_ring.wrapped);
        }
        postponeRoundStart(double(rounds * ringLength) / (channelCount() * rate()));
    }
    m_kernel.store(m_ring.taken, uint32_t(taken % ringLength));
    m_passed += samples;
}

void PointerRing::restart(RunMode mode)
{
    RingProgress::restart(mode);
    m_mostWritten = 0;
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
