// Clocked output: the events, and the positions in the ring that they report.
#include "drivers/common/clocked/buffered_output.h"

namespace {

// Counted from the first one's id.
enum class OutputEvent : uint32_t { Transmitted, Underrun, CacheEmptied, TransmissionStopped, Stopped };

// Their pending words, in bytes from the first one.
constexpr uint32_t kTransmittedWord = 0;
constexpr uint32_t kUnderrunWord = 4;

OutputEvent eventOf(EventId id, const OutputKind& kind)
{
    return OutputEvent(uint32_t(id) - uint32_t(kind.firstEvent));
}

struct RingPositions {
    // The flag is read first: the kernel driver clears it after `played` has passed the ring's end, and a
    // clear flag with an older position would make the whole ring look free.
    RingPositions(const DaqKernStub& kernel, const OutputStateLayout& layout)
        : wrapped(kernel.read<uint32_t>(layout.wrapped) != 0)
        , played(kernel.read<uint32_t>(layout.played))
        , filled(kernel.read<uint32_t>(layout.filled))
        , length(kernel.read<uint32_t>(layout.length))
    {
    }

    // Samples that the program can write without touching any that are still to be played.
    uint32_t room() const
    {
        if (played < filled) {
            return played + length - filled;
        }
        return wrapped ? played - filled : length;
    }

    // Samples that were played before the program had written them.
    uint32_t missed() const { return !wrapped && played > filled ? played - filled : 0; }

    const bool wrapped;
    const uint32_t played;
    const uint32_t filled;
    const uint32_t length;
};

void report(EventStatus& status, uint32_t count, uint32_t offset)
{
    status.General.lParam = count;
    status.General.rParam = offset;
}

} // namespace

ErrorCode BufferedOutput::eventHandle(EventId id, HANDLE& handle)
{
    handle = nullptr;
    if (eventOf(id, m_kind) > OutputEvent::Stopped) {
        return ErrorEventNotSpted;
    }
    return m_kernel.eventHandle(id, handle);
}

ErrorCode BufferedOutput::eventStatus(EventId id, EventStatus& status) const
{
    const std::lock_guard hold(m_kernel);
    const RingPositions ring(m_kernel, m_spec.state);
    const uint32_t words = m_spec.state.events;
    switch (eventOf(id, m_kind)) {
    case OutputEvent::Transmitted:
        report(status, ring.room(), ring.filled);
        return Success;
    case OutputEvent::Underrun:
        if (ring.missed() != 0) {
            report(status, ring.missed(), ring.filled);
        }
        return Success;
    case OutputEvent::CacheEmptied:
        if (m_spec.emptiedTellsWord) {
            status.General.lParam =
                m_kernel.read<uint32_t>(words + 4 * m_spec.state.laterEvents.cacheEmptied);
        } else {
            report(status, 1, 0);
        }
        return Success;
    case OutputEvent::TransmissionStopped:
        status.General.lParam =
            m_kernel.read<uint32_t>(words + 4 * m_spec.state.laterEvents.transmissionStopped);
        return Success;
    case OutputEvent::Stopped:
        status.General.lParam = state() == Stopped;
        return Success;
    }
    return ErrorEventNotSpted;
}

ErrorCode BufferedOutput::clearEvent(EventId id, const EventStatus& status)
{
    const std::lock_guard hold(m_kernel);
    const uint32_t words = m_spec.state.events;
    switch (eventOf(id, m_kind)) {
    case OutputEvent::Transmitted:
        moveFilled(status.General.lParam);
        m_kernel.clearFlag(words + kTransmittedWord);
        return Success;
    case OutputEvent::Underrun: {
        // What the ring holds counts as data for one more round, unless the program has written since.
        const RingPositions ring(m_kernel, m_spec.state);
        if (ring.missed() != 0 && ring.filled == status.General.rParam) {
            m_kernel.setWord(m_spec.state.wrapped, 1);
        }
        m_kernel.clearFlag(words + kUnderrunWord);
        return Success;
    }
    case OutputEvent::CacheEmptied:
        m_kernel.clearFlag(words + 4 * m_spec.state.laterEvents.cacheEmptied);
        return Success;
    case OutputEvent::TransmissionStopped:
    case OutputEvent::Stopped:
        return Success;
    }
    return ErrorEventNotSpted;
}

// The flag is set first: without it, the kernel driver would take a position that has begun anew for an
// underrun.
void BufferedOutput::moveFilled(uint32_t samples)
{
    const RingPositions ring(m_kernel, m_spec.state);
    if (ring.length == 0) {
        return;
    }
    const uint64_t filled = uint64_t(ring.filled) + samples;
    if (filled >= ring.length) {
        m_kernel.setWord(m_spec.state.wrapped, 1);
    }
    m_kernel.setWord(m_spec.state.filled, uint32_t(filled % ring.length));
}
