// Clocked output: the events, and the positions in the ring that they report.
#include "drivers/common/clocked/buffered_output.h"
#include "drivers/common/clocked/played_ring.h"

namespace {

OutputEvent eventOf(EventId id, const OutputKind& kind)
{
    return OutputEvent(uint32_t(id) - uint32_t(kind.firstEvent));
}

PlayedRing ringOf(const DaqKernStub& kernel, const OutputStateLayout& layout)
{
    return {.wrapped = kernel.read<uint32_t>(layout.wrapped) != 0,
            .played = kernel.read<uint32_t>(layout.played),
            .filled = kernel.read<uint32_t>(layout.filled),
            .length = kernel.read<uint32_t>(layout.length)};
}

void report(EventStatus& status, uint32_t count, uint32_t offset)
{
    status.General.lParam = count;
    status.General.rParam = offset;
}

} // namespace

ErrorCode BufferedOutput::eventHandle(EventId id, HANDLE& handle)
{
    return m_kernel.eventHandle(id, handle, eventOf(id, m_kind) <= OutputEvent::Stopped);
}

ErrorCode BufferedOutput::eventStatus(EventId id, EventStatus& status)
{
    const std::lock_guard hold(m_kernel);
    const PlayedRing ring = ringOf(m_kernel, m_spec.state);
    const OutputEvent event = eventOf(id, m_kind);
    switch (event) {
    case OutputEvent::Transmitted:
        report(status, ring.room(), ring.filled);
        return Success;
    case OutputEvent::Underrun:
        if (ring.missed() != 0) {
            report(status, ring.missed(), m_toldOffset = ring.filled);
        }
        return Success;
    case OutputEvent::CacheEmptied:
        if (!m_spec.emptiedTellsWord) {
            report(status, 1, 0);
            return Success;
        }
        [[fallthrough]];
    case OutputEvent::TransmissionStopped:
        status.General.lParam = m_kernel.read<uint32_t>(m_spec.state.pendingWord(event));
        return Success;
    case OutputEvent::Stopped:
        status.General.lParam = state() == Stopped;
        return Success;
    }
    return ErrorEventNotSpted;
}

ErrorCode BufferedOutput::clearEvent(EventId id, const EventStatus& status)
{
    std::unique_lock hold(m_kernel);
    const OutputEvent event = eventOf(id, m_kind);
    if (event > OutputEvent::Stopped) {
        return ErrorEventNotSpted;
    }
    if (event == OutputEvent::Transmitted) {
        moveFilled(status.General.lParam);
    }
    // What the ring holds counts as data for one more round, unless the program has written since. Without a
    // count, the underrun that was told last is meant.
    const PlayedRing ring = ringOf(m_kernel, m_spec.state);
    const uint32_t offset = status.General.lParam != 0 ? status.General.rParam : m_toldOffset;
    if (event == OutputEvent::Underrun && ring.missed() != 0 && ring.filled == offset) {
        m_kernel.setWord(m_spec.state.wrapped, 1);
    }
    if (event <= OutputEvent::CacheEmptied) { // the others tell of the end
        m_kernel.clearFlag(m_spec.state.pendingWord(event));
    }
    if (event == OutputEvent::Stopped) {
        hold.unlock(); // the rest of the device works on
        awaitStop();
    }
    return Success;
}

// The flag is set first: without it, the kernel driver would take a position that has begun anew for an
// underrun.
void BufferedOutput::moveFilled(uint32_t samples)
{
    const PlayedRing ring = ringOf(m_kernel, m_spec.state);
    if (ring.length == 0) {
        return;
    }
    const uint64_t filled = uint64_t(ring.filled) + samples;
    if (filled >= ring.length) {
        m_kernel.setWord(m_spec.state.wrapped, 1);
    }
    m_kernel.setWord(m_spec.state.filled, uint32_t(filled % ring.length));
}
