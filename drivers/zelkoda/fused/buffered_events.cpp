// The events of a buffered function. A fault of one child is a fault of all; data and the end of a run count
// when every participant has them.
#include <bit>

#include "drivers/zelkoda/fused/buffered_function.h"

namespace KodaFused {

bool BufferedFunction::hasEvent(EventId id) const
{
    return eventOf(id) <= (m_spec.isOutput() ? OutputStopped : InputStopped);
}

// Programs may ask for an event at any time, also while they run.
ErrorCode BufferedFunction::eventHandle(EventId id, HANDLE& handle)
{
    const std::lock_guard hold(m_chassis);
    handle = nullptr;
    if (!hasEvent(id)) {
        return ErrorEventNotSpted;
    }
    OwnEvent& event = m_events[eventOf(id)];
    if (!event) {
        ErrorCode refusal = Success;
        changeWatch([&] {
            event = makeEvent();
            refusal = event ? watch(eventOf(id)) : ErrorMemoryNotEnough;
        });
        if (refusal) {
            event.reset();
            return refusal;
        }
    }
    handle = event.get();
    ResetEvent(handle);
    return Success;
}

// Nothing that the children have signalled so far counts.
ErrorCode BufferedFunction::watch(Event event)
{
    if (!m_events[event] || !prepared()) {
        return Success;
    }
    std::vector<DaqModule*> modules;
    for (const Participant& participant : m_participants) {
        modules.push_back(participant.child.module);
    }
    const auto id = EventId(m_spec.firstEvent + int32_t(event));
    const ErrorCode result = monitorOf(event).watch(id, modules);
    monitorOf(event).skipPast(id);
    m_signalled[event] = 0;
    return result;
}

ErrorCode BufferedFunction::watchAnew()
{
    ErrorCode first = Success;
    changeWatch([&] {
        for (uint32_t event = 0; event < MostEvents; event++) {
            keepFirst(first, watch(Event(event)));
        }
    });
    return first;
}

// What the monitors watch, or use.
void BufferedFunction::changeWatch(const std::function<void()>& change)
{
    std::ranges::for_each(m_monitors, &EventMonitor::stop);
    change();
    std::ranges::for_each(m_monitors, &EventMonitor::start);
}

// The first who learns of a run's end tells of it. The monitors alone would be late for who starts again at
// once.
void BufferedFunction::signalEnd(Event event)
{
    if (m_events[event] && !m_endTold[event].exchange(true)) {
        SetEvent(m_events[event].get());
    }
}

void BufferedFunction::signalEnd()
{
    signalEnd(TransferStopped);
    signalEnd(OutputStopped);
}

// On a monitor's thread.
void BufferedFunction::notify(EventId id, uint32_t participant)
{
    if (childrenLag()) {
        return;
    }
    const Event event = eventOf(id);
    uint64_t& signalled = m_signalled[event];
    signalled |= uint64_t(1) << participant;
    if (event == DataLost || event == CacheFault || std::popcount(signalled) == std::ssize(m_participants)) {
        signalled = 0;
        if (event == TransferStopped || event == OutputStopped) {
            signalEnd(event);
        } else {
            SetEvent(m_events[event].get());
        }
    }
}

EventStatus BufferedFunction::statusOf(const Participant& participant, EventId id) const
{
    EventStatus status = {sizeof status, {}};
    participant.child.module->EventGetStatus(id, status);
    return status;
}

// The scans that all participants have. The offset is that in the last one's ring.
EventStatus BufferedFunction::progress(EventId id)
{
    EventStatus merged = {sizeof merged, {}};
    auto& all = merged.AiDataReady;
    if (!prepared() || (childrenLag() && !m_spec.isOutput())) {
        all.Stopped = !waits();
        return merged;
    }
    all.Stopped = 1;
    all.RecordCount = UINT32_MAX;
    for (Participant& participant : m_participants) {
        const auto own = statusOf(participant, id).AiDataReady;
        noteScans(participant, own.DataCount);
        all.DataOffset = own.DataOffset;
        all.Stopped = all.Stopped && own.Stopped;
        all.RecordCount = std::min(all.RecordCount, own.RecordCount);
    }
    all.DataCount = keepInStep().count() * m_width;
    return merged;
}

bool BufferedFunction::outputHasEnded(EventId id) const
{
    const auto hasEnded = [&](const Participant& each) { return statusOf(each, id).General.lParam != 0; };
    return childrenLag() ? !waits() : std::ranges::all_of(m_participants, hasEnded);
}

ErrorCode BufferedFunction::eventStatus(EventId id, EventStatus& status)
{
    const std::lock_guard hold(m_chassis);
    if (!hasEvent(id)) {
        return ErrorEventNotSpted;
    }
    const Event event = eventOf(id);
    auto& [count, offset] = status.General;
    if (event == DataLost) {
        for (const Participant& participant : m_participants) {
            const auto own = statusOf(participant, id).General;
            count = std::max(count, own.lParam / participant.width * m_width);
            offset = std::max(offset, own.rParam / participant.width * m_width);
        }
    } else if (event == CacheFault) {
        for (const Participant& participant : m_participants) {
            count |= statusOf(participant, id).General.lParam;
        }
    } else if (!m_spec.isOutput()) {
        status = progress(id);
    } else if (event == Data) {
        status.General = progress(id).General;
    } else {
        count = outputHasEnded(id);
    }
    const bool hasEnded = m_spec.isOutput() ? event == OutputStopped && count != 0
                                            : event == InputStopped && status.AiDataReady.Stopped != 0;
    if (hasEnded && m_start == Start::Done) {
        signalEnd();
    }
    return Success;
}

ErrorCode BufferedFunction::clearEvent(EventId id, EventStatus& status)
{
    const std::lock_guard hold(m_chassis);
    if (!hasEvent(id)) {
        return ErrorEventNotSpted;
    }
    for (const Participant& participant : m_participants) {
        EventStatus own = {sizeof own, {}};
        own.General.lParam = status.General.lParam / m_width * participant.width;
        own.General.rParam = status.General.rParam / m_width * participant.width;
        participant.child.module->EventClearFlag(id, own);
    }
    return Success;
}

// That these scans were taken from the ring, or put into it.
void BufferedFunction::acknowledge(const Participant& participant, uint32_t scans) const
{
    EventStatus status = {sizeof status, {}};
    status.General.lParam = scans * participant.width;
    participant.child.module->EventClearFlag(m_spec.firstEvent, status);
}

} // namespace KodaFused
