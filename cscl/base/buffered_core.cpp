#include "cscl/base/buffered_core.h"

#include <algorithm>

#include "cscl/base/dummy_modules.h"
#include "user/guarded.h"

ErrorCode BufferedCore::checkIdle()
{
    switch (m_control.getState()) {
    case Uninited:
        return ErrorFuncNotInited;
    case Running:
        return ErrorFuncBusy;
    default:
        return Success;
    }
}

// A prepared control keeps its buffer until a setting changes.
ErrorCode BufferedCore::Prepare()
{
    const Lock lock(m_mutex);
    if (ErrorCode result = checkIdle()) {
        return result;
    }
    if (m_control.m_state == Prepared || (isPrepared() && !m_kind.preparesEachRun)) {
        return Success;
    }
    loadScanCount();
    writeDelays();
    uint32_t length = 0;
    void* buffer = nullptr;
    const ErrorCode result = prepareModule(length, buffer);
    if (ZelFailed(result)) {
        giveBack(); // what an earlier preparation has left
        return result;
    }
    m_buffer = buffer;
    m_length = int32_t(length);
    setState(result == Success ? Prepared : Idle);
    return result;
}

void BufferedCore::Release()
{
    const Lock lock(m_mutex);
    if (m_control.isSelected()) {
        giveBack();
    }
}

void BufferedCore::giveBack()
{
    if (m_buffer || m_length) {
        releaseModule();
    }
    m_buffer = nullptr;
    m_length = 0;
    setState(Idle);
    m_releases++;
    m_changed.notify_all();
}

ErrorCode BufferedCore::GetBufferStatus(int32_t& count, int32_t& offset, uint32_t channel)
{
    const EventStatus status = statusOf(EventId(m_kind.events.front().status + int32_t(channel)));
    count = int32_t(wholeScans(status.AiDataReady.DataCount));
    offset = int32_t(status.AiDataReady.DataOffset);
    return Success;
}

// The lock keeps the end of one run from being taken for that of the next.
void BufferedCore::refresh()
{
    if (m_control.m_state != Running) {
        return;
    }
    const Lock lock(m_mutex);
    if (m_control.m_state == Running && hasStopped()) {
        onStopped();
        setState(Stopped);
    }
}

// ---------------------------------------------------------------------------------------------
// Settings

TriggerImpl* BufferedCore::trigger(int32_t index)
{
    const std::span<TriggerImpl> all = triggers();
    return size_t(uint32_t(index)) < all.size() ? &all[uint32_t(index)] : nullptr;
}

ErrorCode BufferedCore::setStreaming(bool streaming)
{
    const ErrorCode refusal = m_control.checkRules(WhenNotRunning);
    if (!refusal) {
        m_streaming = streaming;
    }
    return refusal;
}

void BufferedCore::loadScanCount()
{
    m_scanCount = std::max(1u, readValue<uint32_t>(m_control.module(), m_kind.scanCount, 1));
}

// Programs count a trigger's delay in scans, some devices in samples.
int32_t BufferedCore::delayFactor()
{
    return readValue<int32_t>(m_control.module(), m_kind.scanMethod) == 0 ? int32_t(m_scanCount) : 1;
}

std::span<TriggerImpl> BufferedCore::devicesTriggers()
{
    const std::span<TriggerImpl> all = triggers();
    if (m_kind.triggerCount == kNoProperty) {
        return all;
    }
    const size_t count = readValue<uint32_t>(m_control.module(), m_kind.triggerCount);
    return all.first(std::min(count, all.size()));
}

void BufferedCore::loadDelays()
{
    const int32_t factor = delayFactor();
    for (TriggerImpl& trigger : devicesTriggers()) {
        trigger.loadDelay(factor);
    }
}

void BufferedCore::writeDelays()
{
    const int32_t factor = delayFactor();
    for (TriggerImpl& trigger : devicesTriggers()) {
        trigger.applyDelay(factor);
    }
}

bool BufferedCore::hasStopTrigger()
{
    return std::ranges::any_of(devicesTriggers(), [](const TriggerImpl& trigger) {
        return trigger.delayCount() != 0 && trigger.source() != SignalNone &&
               trigger.action() == TriggerStops;
    });
}

void BufferedCore::reload()
{
    m_sampleSize = std::max(1u, readValue<uint32_t>(m_control.module(), CFG_FeatureDataSize));
    loadScanCount();
    loadSettings();
}

// ---------------------------------------------------------------------------------------------
// Binding to a device

void BufferedCore::select()
{
    m_removed = false;
    reload();
    if (!m_kind.wakes.empty()) {
        m_control.listen(EvtDeviceRemoved, DaqCtrlBaseImpl::ForReaders);
    }
}

void BufferedCore::listenForReaders(const Lane& lane)
{
    for (EventId event : m_kind.wakes) {
        m_control.listen(eventOf(event, lane), DaqCtrlBaseImpl::ForReaders);
    }
}

// Leaves nobody in a module that is about to close.
void BufferedCore::unbind()
{
    Lock lock(m_mutex);
    for (TriggerImpl& trigger : triggers()) {
        trigger.clear();
    }
    giveBack();
    m_control.m_module = dummyModule(m_control.kind().module);
    m_changed.wait(lock, [this] { return m_visits == 0; });
}

// ---------------------------------------------------------------------------------------------
// Events

EventStatus BufferedCore::statusOf(EventId event)
{
    EventStatus status = {};
    status.Size = sizeof status;
    m_control.module().EventGetStatus(event, status);
    return status;
}

void BufferedCore::wake(EventId event)
{
    const Lock lock(m_mutex);
    m_removed = m_removed || event == EvtDeviceRemoved;
    m_changed.notify_all();
}

void BufferedCore::handle(EventId event, std::span<Lane> lanes)
{
    const auto rule = std::ranges::find_if(m_kind.events, [&](const BufferedEvent& candidate) {
        return uint32_t(event - candidate.event) < lanes.size();
    });
    if (rule == m_kind.events.end() || !isPrepared()) {
        return;
    }
    Lane& lane = lanes[uint32_t(event - rule->event)];
    const bool reportsData = rule->how == BufferedEvent::Data;
    if (reportsData) {
        lane.taken = false;
    }
    BfdAiEventArgs args = {event, 0, 0, 0};
    if (rule->arguments != 0) {
        const EventStatus status = statusOf(eventOf(rule->status, lane));
        const uint32_t count = status.AiDataReady.DataCount;
        args.Offset = int32_t(status.AiDataReady.DataOffset);
        args.Count = rule->arguments > 1 ? int32_t(reportsData ? wholeScans(count) : count) : 0;
        args.MarkCount = rule->arguments > 2 ? int32_t(status.AiDataReady.MarkCount) : 0;
    }
    const DaqModule* const module = &m_control.module();
    if (!reportsData || args.Count != 0) {
        report(rule->event, lane, args);
    }
    // A handler may have bound the control to another device.
    if (module == &m_control.module() &&
        (rule->how == BufferedEvent::Acknowledge || (reportsData && !lane.taken))) {
        acknowledge(event, 0);
    }
}

// ---------------------------------------------------------------------------------------------
// Waiting

BufferedCore::Visit::Visit(BufferedCore& core)
    : m_core(core)
    , m_lock(core.m_mutex)
    , m_releases(core.m_releases)
{
    core.m_visits++;
}

BufferedCore::Visit::~Visit()
{
    if (m_lane) {
        m_lane->isRead = false;
    }
    m_core.m_visits--;
    m_core.m_changed.notify_all();
}

ErrorCode BufferedCore::Visit::wait(Clock::time_point end)
{
    // What a waiter needs may come without an event, for instance to a handler: no event is heard then.
    constexpr auto kLongestWait = std::chrono::milliseconds(100);
    const Clock::time_point now = Clock::now();
    if (now >= end) {
        return WarningFuncTimeout;
    }
    m_core.m_changed.wait_until(m_lock, std::min(end, now + kLongestWait));
    return isOver() ? WarningFuncStopped : Success;
}

// A handler comes in between. It would wait for a reader that waits for the handler's thread.
ErrorCode BufferedCore::Visit::takeTurn(Lane& lane, Clock::time_point end)
{
    if (DaqCtrlBaseImpl::isInHandler()) {
        return Success;
    }
    while (lane.isRead) {
        if (ErrorCode result = wait(end)) {
            return result;
        }
    }
    lane.isRead = true;
    m_lane = &lane;
    return Success;
}

ErrorCode BufferedCore::waitForStop(Visit& visit)
{
    while (!hasStopped()) {
        if (m_removed) {
            return WarningFuncStopped;
        }
        if (ErrorCode result = visit.wait(Clock::time_point::max())) {
            return result;
        }
    }
    refresh();
    return Success;
}

// ---------------------------------------------------------------------------------------------
// Reading

// Reads what there is, and tells the module how much that was.
ErrorCode BufferedCore::take(Lane& lane, Wanted& wanted)
{
    uint32_t count = wanted.count;
    uint32_t marks = wanted.markRoom;
    const ErrorCode result = readModule(lane, count, wanted.elementSize, wanted.data, wanted.startTime,
                                        wanted.marks ? &marks : nullptr, wanted.marks);
    if (ZelFailed(result)) {
        return result;
    }
    lane.taken = true;
    acknowledge(dataEvent(lane), count);
    wanted.count -= count;
    wanted.data += size_t(count) * wanted.elementSize;
    if (count != 0) {
        wanted.startTime = nullptr;
    }
    if (wanted.marks) {
        wanted.markRoom -= marks;
        wanted.marks += marks;
    }
    return result;
}

ErrorCode BufferedCore::readOnce(Lane& lane, uint32_t elementSize, uint32_t count, void* data)
{
    const Lock lock(m_mutex);
    Wanted wanted = {elementSize, count, static_cast<uint8_t*>(data)};
    return take(lane, wanted);
}

ErrorCode BufferedCore::read(Lane& lane, uint32_t elementSize, int32_t count, void* data, int32_t timeout,
                             ReadResult answer)
{
    const auto end =
        timeout < 0 ? Clock::time_point::max() : Clock::now() + std::chrono::milliseconds(timeout);
    const uint32_t room = answer.markCount && answer.marks ? uint32_t(std::max(0, *answer.markCount)) : 0;
    Wanted wanted = {
        elementSize, uint32_t(std::max(0, count)), static_cast<uint8_t*>(data), answer.startTime, room,
        answer.marks};
    ErrorCode result = guarded([&] { return countOf(count, data), Success; });
    if (result == Success) {
        Visit visit(*this);
        result = visit.takeTurn(lane, end);
        if (result == Success) {
            result = readUntil(end, visit, lane, wanted);
        }
    }
    if (answer.count) {
        *answer.count = std::max(0, count) - int32_t(wanted.count);
    }
    if (answer.markCount) {
        *answer.markCount = int32_t(room - wanted.markRoom);
    }
    return result;
}

ErrorCode BufferedCore::readUntil(Clock::time_point end, Visit& visit, Lane& lane, Wanted& wanted)
{
    for (;;) {
        const EventStatus status = statusOf(eventOf(m_kind.stopped, lane));
        const bool stopped = m_removed || status.Words[m_kind.stoppedWord] != 0;
        if (!m_byRecord || stopped || m_recordsRead < status.AiDataReady.RecordCount) {
            const ErrorCode result = take(lane, wanted);
            m_recordsRead += result == WarningRecordEnd;
            if (wanted.count == 0 || result != Success) {
                return result;
            }
        }
        if (stopped) {
            return WarningFuncStopped;
        }
        if (ErrorCode result = visit.wait(end)) {
            return result;
        }
    }
}
