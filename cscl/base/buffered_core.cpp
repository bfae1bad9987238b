#include "cscl/base/buffered_core.h"

#include <algorithm>

#include "cscl/base/dummy_modules.h"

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
    const std::lock_guard lock(m_prepareLock);
    if (ErrorCode result = checkIdle()) {
        return result;
    }
    if (m_control.m_state != Idle) {
        return Success;
    }
    loadScanCount();
    writeDelays();
    uint32_t length = 0;
    void* buffer = nullptr;
    const ErrorCode result = prepareModule(length, buffer);
    m_buffer = buffer;
    m_length = int32_t(length);
    m_control.m_state = result == Success ? Prepared : Idle;
    return result;
}

ErrorCode BufferedCore::Stop()
{
    const ControlState state = m_control.getState();
    if (state == Idle || state == Uninited) {
        return Success;
    }
    m_control.m_state = Stopped;
    return stopModule();
}

void BufferedCore::Release()
{
    giveBack();
    if (m_control.isSelected()) {
        m_control.m_state = Idle;
    }
    m_lane.wake.set();
}

void BufferedCore::giveBack()
{
    const std::lock_guard lock(m_dataLock);
    if (m_buffer) {
        releaseModule();
    }
    m_buffer = nullptr;
    m_length = 0;
}

void BufferedCore::GetBufferStatus(int32_t* count, int32_t* offset)
{
    const EventStatus status = statusOf(m_kind.events.front().status);
    *count = int32_t(wholeScans(status.AiDataReady.DataCount));
    *offset = int32_t(status.AiDataReady.DataOffset);
}

// ---------------------------------------------------------------------------------------------
// Settings

void BufferedCore::loadScanCount()
{
    m_scanCount = std::max(1u, readValue<uint32_t>(m_control.module(), m_kind.scanCount, 1));
}

// Programs count a trigger's delay in scans, some devices in samples.
int32_t BufferedCore::delayFactor()
{
    return readValue<int32_t>(m_control.module(), m_kind.scanMethod) == 0 ? int32_t(m_scanCount) : 1;
}

void BufferedCore::loadDelays()
{
    const int32_t factor = delayFactor();
    for (TriggerImpl& trigger : triggers()) {
        trigger.delayCount = trigger.value<int32_t>(trigger.ids.delayCount) / factor;
    }
}

void BufferedCore::writeDelays()
{
    const int32_t factor = delayFactor();
    for (TriggerImpl& trigger : triggers()) {
        trigger.setValue(trigger.ids.delayCount, trigger.delayCount * factor);
    }
    loadDelays();
}

// ---------------------------------------------------------------------------------------------
// Binding to a device

void BufferedCore::select(std::span<Lane> lanes)
{
    m_removed = false;
    loadScanCount();
    loadSettings();
    m_control.listen(EvtDeviceRemoved, DaqCtrlBaseImpl::ForReaders);
    for (Lane& lane : lanes) {
        for (EventId event : m_kind.wakes) {
            m_control.listen(EventId(event + int32_t(lane.channel)), DaqCtrlBaseImpl::ForReaders);
        }
    }
}

// Leaves no reader in a module that is about to close.
void BufferedCore::unbind(std::span<Lane> lanes)
{
    giveBack();
    {
        const std::lock_guard lock(m_dataLock);
        m_control.m_module = dummyModule(m_control.kind().module);
    }
    for (Lane& lane : lanes) {
        lane.wake.set();
    }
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

bool BufferedCore::hasStopped(Lane& lane)
{
    return statusOf(EventId(m_kind.stopped + int32_t(lane.channel))).Words[m_kind.stoppedWord] != 0;
}

void BufferedCore::refresh(Lane& lane)
{
    if (m_control.m_state == Running && hasStopped(lane)) {
        m_control.m_state = Stopped;
    }
}

void BufferedCore::acknowledge(EventId event, uint32_t count)
{
    m_control.clearEvent(event, count);
}

void BufferedCore::wake(EventId event, Lane& lane)
{
    if (event == EvtDeviceRemoved) {
        m_removed = true;
    }
    lane.wake.set();
}

void BufferedCore::handle(EventId event, Lane& lane)
{
    const EventId ofFirst = EventId(event - int32_t(lane.channel));
    const auto rule = std::ranges::find(m_kind.events, ofFirst, &BufferedEvent::event);
    const ControlState state = m_control.getState();
    if (rule == m_kind.events.end() || state == Uninited || state == Idle) {
        return;
    }
    const bool reportsData = rule->how == BufferedEvent::Data;
    if (reportsData) {
        lane.taken = false;
    }
    BfdAiEventArgs args = {event, 0, 0, 0};
    if (rule->arguments != 0) {
        const EventStatus status = statusOf(EventId(rule->status + int32_t(lane.channel)));
        const uint32_t count = status.AiDataReady.DataCount;
        args.Offset = int32_t(status.AiDataReady.DataOffset);
        args.Count = rule->arguments > 1 ? int32_t(reportsData ? wholeScans(count) : count) : 0;
        args.MarkCount = rule->arguments > 2 ? int32_t(status.AiDataReady.MarkCount) : 0;
    }
    const DaqModule* const module = &m_control.module();
    if (!reportsData || args.Count != 0) {
        m_control.fire(event, &args);
    }
    // A handler may have bound the control to another device.
    if (module == &m_control.module() &&
        (rule->how == BufferedEvent::Acknowledge || (reportsData && !lane.taken))) {
        acknowledge(event, 0);
    }
}

// ---------------------------------------------------------------------------------------------
// Reading

ErrorCode BufferedCore::waitForStop(Lane& lane)
{
    for (;;) {
        const uint32_t seen = lane.wake.count();
        if (isOver()) {
            return WarningFuncStopped;
        }
        if (hasStopped(lane)) {
            return Success;
        }
        lane.wake.wait(seen, Signal::Clock::time_point::max());
    }
}

ErrorCode BufferedCore::readOnce(Lane& lane, uint32_t elementSize, int32_t count, void* data)
{
    if (count < 0) {
        return ErrorParamOutOfRange;
    }
    const std::lock_guard lock(m_dataLock);
    uint32_t delivered = uint32_t(count);
    const ErrorCode result = readModule(lane, delivered, elementSize, data, nullptr, nullptr, nullptr);
    if (!ZelFailed(result)) {
        lane.taken = true;
        acknowledge(EventId(m_kind.events.front().event + int32_t(lane.channel)), delivered);
    }
    return result;
}

ErrorCode BufferedCore::read(Lane& lane, uint32_t elementSize, int32_t count, void* data, int32_t timeout,
                             ReadResult wanted)
{
    if (wanted.count) {
        *wanted.count = 0;
    }
    if (count < 0) {
        return ErrorParamOutOfRange;
    }
    // A handler doesn't wait for a reader that waits for the handler's thread.
    std::unique_lock reader(lane.reader, std::defer_lock);
    if (!DaqCtrlBaseImpl::isInHandler()) {
        reader.lock();
    }
    const auto end = timeout < 0 ? Signal::Clock::time_point::max()
                                 : Signal::Clock::now() + std::chrono::milliseconds(timeout);
    const EventId dataReady = EventId(m_kind.events.front().event + int32_t(lane.channel));
    auto* position = static_cast<uint8_t*>(data);
    uint32_t left = uint32_t(count);
    uint32_t markRoom = wanted.markCount ? uint32_t(std::max(0, *wanted.markCount)) : 0;
    uint32_t marks = 0;
    ErrorCode result = Success;

    std::unique_lock lock(m_dataLock);
    for (;;) {
        const uint32_t seen = lane.wake.count(); // before the status is read, so that no signal is lost
        const EventStatus status = statusOf(EventId(m_kind.stopped + int32_t(lane.channel)));
        const bool stopped = status.Words[m_kind.stoppedWord] != 0;
        if (!m_byRecord || stopped || m_recordsRead < status.AiDataReady.RecordCount) {
            uint32_t delivered = left;
            uint32_t newMarks = markRoom - marks;
            result = readModule(lane, delivered, elementSize, position, wanted.startTime, &newMarks,
                                wanted.marks ? wanted.marks + marks : nullptr);
            if (ZelFailed(result)) {
                break;
            }
            lane.taken = true;
            acknowledge(dataReady, delivered);
            left -= delivered;
            position += size_t(delivered) * elementSize;
            marks += newMarks;
            if (delivered != 0) {
                wanted.startTime = nullptr; // the first sample's
            }
            if (result == WarningRecordEnd) {
                m_recordsRead++;
            }
            if (left == 0 || result != Success) {
                break;
            }
        }
        if (stopped || timeout == 0) {
            result = stopped ? WarningFuncStopped : WarningFuncTimeout;
            break;
        }
        lock.unlock();
        const bool inTime = lane.wake.wait(seen, end);
        lock.lock();
        if (isOver() || !inTime) {
            result = isOver() ? WarningFuncStopped : WarningFuncTimeout;
            break;
        }
    }
    if (wanted.count) {
        *wanted.count = count - int32_t(left);
    }
    if (wanted.markCount) {
        *wanted.markCount = int32_t(marks);
    }
    return result;
}
