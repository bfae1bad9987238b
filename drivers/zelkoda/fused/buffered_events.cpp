// The events of a buffered function. A fault of one child is a fault of all; data and the end of a run count
// when every participant has them.
#include <utility>

#include "drivers/common/device/patience.h"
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
        const std::lock_guard rest(monitorOf(eventOf(id)));
        event = makeEvent();
        if (ErrorCode refusal = event ? watch(eventOf(id)) : ErrorMemoryNotEnough) {
            event.reset();
            return refusal;
        }
    }
    handle = event.get();
    ResetEvent(handle);
    return Success;
}

// Nothing that the children have signalled so far counts. The event's monitor rests.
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
    if (ErrorCode refusal = monitorOf(event).watch(id, modules)) {
        return refusal;
    }
    monitorOf(event).skipPast(id);
    m_awaited[event] = isOver() ? 0 : allParticipants();
    return Success;
}

ErrorCode BufferedFunction::watchAnew()
{
    ErrorCode first = Success;
    {
        const std::lock_guard rest(m_monitors[0]);
        const std::lock_guard restToo(m_monitors[1]);
        for (uint32_t event = 0; event < MostEvents; event++) {
            keepFirst(first, watch(Event(event)));
        }
    }
    const bool isWatched = std::ranges::all_of(m_monitors, &EventMonitor::watches);
    return first || isWatched ? first : ErrorMemoryNotEnough;
}

// On a monitor's thread. A fault of one participant counts for all.
void BufferedFunction::notify(EventId id, uint32_t participant)
{
    const Event event = eventOf(id);
    if (!childrenLag()) {
        signal(event, isFault(event) ? UINT64_MAX : uint64_t(1) << participant);
    }
}

// An event is told when nobody has yet to signal it. That the run is over is told with each signal: a late
// one of the former run must not hide it, and who hears of it asks for the state.
void BufferedFunction::signal(Event event, uint64_t participants)
{
    const uint64_t awaited = m_awaited[event].fetch_and(~participants);
    if (isStop(event)) {
        SetEvent(m_events[event].get());
    } else if (awaited != 0 && (awaited & ~participants) == 0) {
        if (event < InputStopped) {
            m_awaited[event] = allParticipants();
        }
        SetEvent(m_events[event].get());
    }
}

// The monitors alone would be late for who learns of the end from a status, and starts again at once.
void BufferedFunction::signalEnd()
{
    signal(TransferStopped, UINT64_MAX);
    signal(OutputStopped, UINT64_MAX);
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
    all.Stopped = isOver(); // the counts that follow are final then
    if (!prepared() || (childrenLag() && !m_spec.isOutput())) {
        return merged;
    }
    all.RecordCount = UINT32_MAX;
    for (Participant& participant : m_participants) {
        const auto own = statusOf(participant, id).AiDataReady;
        noteScans(participant, own.DataCount);
        all.DataOffset = own.DataOffset;
        all.RecordCount = std::min(all.RecordCount, own.RecordCount);
    }
    keepInStep();
    all.DataCount = m_common.count() * m_width;
    return merged;
}

ErrorCode BufferedFunction::eventStatus(EventId id, EventStatus& status)
{
    const std::lock_guard hold(m_chassis);
    if (!hasEvent(id)) {
        return ErrorEventNotSpted;
    }
    const Event event = eventOf(id);
    auto& [count, offset] = status.General;
    if (event == DataLost && !m_spec.isOutput()) {
        progress(m_spec.firstEvent);
        m_toldLost = uint32_t(m_common.first - m_accounted);
        count = m_toldLost * m_width;
    } else if (event == DataLost) {
        for (const Participant& participant : m_participants) {
            const auto own = statusOf(participant, id).General;
            count = std::max(count, own.lParam / participant.width * m_width);
            offset = std::max(offset, own.rParam / participant.width * m_width);
        }
    } else if (event == CacheFault) {
        for (const Participant& participant : m_participants) {
            count |= statusOf(participant, id).General.lParam;
        }
    } else if (event == Data || !m_spec.isOutput()) {
        status = progress(id);
    } else {
        count = isOver();
    }
    return Success;
}

ErrorCode BufferedFunction::clearEvent(EventId id, EventStatus& status)
{
    std::unique_lock hold(m_chassis);
    if (!hasEvent(id)) {
        return ErrorEventNotSpted;
    }
    if (prepared() && isStop(eventOf(id))) {
        hold.unlock(); // the rest of the device works on
        awaitEnd([this] { return anyChildIs(Running); });
        return Success;
    }
    if (prepared() && eventOf(id) <= DataLost) {
        const uint32_t told = eventOf(id) == DataLost ? std::exchange(m_toldLost, 0) : 0;
        m_accounted += status.General.lParam != 0 ? status.General.lParam / m_width : told;
    }
    for (const Participant& participant : m_participants) {
        EventStatus own = {sizeof own, {}};
        own.General.lParam = status.General.lParam / m_width * participant.width;
        own.General.rParam = status.General.rParam / m_width * participant.width;
        participant.child.module->EventClearFlag(id, own);
    }
    return Success;
}

// Tells a participant that these scans were taken from its ring, or put into it.
void BufferedFunction::acknowledge(const Participant& participant, uint32_t scans) const
{
    EventStatus status = {sizeof status, {}};
    status.General.lParam = scans * participant.width;
    participant.child.module->EventClearFlag(m_spec.firstEvent, status);
}

} // namespace KodaFused
