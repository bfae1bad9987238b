#include "drivers/zelkoda/fused/event_monitor.h"

#include <array>

namespace KodaFused {

namespace {

// Milliseconds
constexpr uint32_t kLongestWait = 1000; // only a wake-up that got lost needs it
constexpr uint32_t kPauseAfterFailedWait = 10;

} // namespace

OwnEvent makeEvent()
{
    return OwnEvent(CreateEvent(nullptr, false, false, nullptr));
}

ErrorCode EventMonitor::watch(EventId id, std::span<DaqModule* const> children)
{
    std::vector<HANDLE>& handles = m_watched[id];
    handles.resize(children.size());
    for (size_t child = 0; child < children.size(); child++) {
        if (ErrorCode refusal = children[child]->EventGetHandle(id, handles[child])) {
            m_watched.erase(id);
            return refusal;
        }
    }
    return Success;
}

void EventMonitor::lock()
{
    m_lock.lock();
    stop();
}

void EventMonitor::unlock()
{
    if (!m_watched.empty()) {
        m_wake = makeEvent();
        m_thread.start([this] { run(); });
    }
    m_lock.unlock();
}

void EventMonitor::stop()
{
    m_thread.askToStop();
    if (m_thread.running()) {
        SetEvent(m_wake.get());
    }
    m_thread.join();
}

// Of events that come together, those with lower ids are told first: a removal before the return, the last
// data before the stop. The wake-up comes last of all.
void EventMonitor::run() const
{
    // On the stack: nobody would learn that this thread got no memory.
    std::array<HANDLE, MAXIMUM_WAIT_OBJECTS> events;
    std::array<std::pair<EventId, uint32_t>, MAXIMUM_WAIT_OBJECTS - 1> senders;
    uint32_t watched = 0;
    for (const auto& [id, handles] : m_watched) {
        for (uint32_t child = 0; child < handles.size() && watched < senders.size(); child++) {
            events[watched] = handles[child];
            senders[watched++] = {id, child};
        }
    }
    events[watched] = m_wake.get();
    const uint32_t count = watched + (m_wake ? 1 : 0);
    // Modules that run may signal without end: when it shall stop, it tells what there can be by then.
    for (uint32_t rest = count; rest != 0; rest -= m_thread.stopping()) {
        const uint32_t index = WaitForMultipleObjects(count, events.data(), false, kLongestWait);
        if (index < watched) {
            m_notify(senders[index].first, senders[index].second);
        } else if (m_thread.stopping()) {
            return;
        } else if (index == WAIT_FAILED) {
            m_thread.pause(kPauseAfterFailedWait);
        }
    }
}

} // namespace KodaFused
