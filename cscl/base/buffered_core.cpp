// The buffer, the runs and the events of a buffered control. Its waits stand in buffered_waits.cpp.
#include "cscl/base/buffered_core.h"

#include <algorithm>
#include <utility>

#include "cscl/base/event_monitor.h"
#include "user/guarded.h"
#include "xdev/event_status.h"
#include "xdev/xdev_handles.h"

// ---------------------------------------------------------------------------------------------
// The buffer

// A prepared control keeps its buffer until a setting changes.
ErrorCode BufferedCore::Prepare()
{
    const Lock lock(m_mutex);
    if (ErrorCode result = checkIdle()) {
        return result;
    }
    if (!needsPreparation()) {
        return Success;
    }
    m_controlState = Idle;
    uint32_t length = 0;
    if (ErrorCode result = applySettings(length)) {
        return result;
    }
    const uint32_t removals = m_control.removals();
    void* buffer = nullptr;
    const ErrorCode result =
        m_moduleBuffer->prepare(this, buffer, [&](void*& ring) { return prepareModule(length, ring); });
    if (ZelFailed(result)) {
        refresh(); // the buffer of before may be gone
        return result;
    }
    if (hasRunStarted()) {
        endRun();
    }
    m_ownsBuffer = true;
    m_buffer = buffer;
    m_length = int32_t(length);
    m_byRecord = readsByRecord();
    m_control.keepWorkSince(removals);
    m_controlState = result == Success ? Prepared : Idle;
    return result;
}

bool BufferedCore::needsPreparation()
{
    const ControlState state = m_control.getState();
    return state < Prepared || (state == Stopped && m_buffered.preparesEachRun);
}

// The run may have ended while the handler was at work, and the program may have prepared the next one.
ErrorCode BufferedCore::prepareToWrite(bool isOver)
{
    const Lock lock(m_mutex);
    const bool isNeeded = needsPreparation();
    if (m_refilledRun && KernEventMonitor::IsDispatcher() && (isOver || isNeeded || m_refilledRun != m_run)) {
        return WarningFuncStopped;
    }
    return isNeeded ? Prepare() : Success;
}

void BufferedCore::allowNextRun()
{
    if (KernEventMonitor::IsDispatcher()) {
        m_refilledRun.reset();
    }
}

void BufferedCore::Release()
{
    const Lock lock(m_mutex);
    allowNextRun();
    if (m_control.isSelected()) {
        giveBack();
    }
}

void BufferedCore::giveBack()
{
    if (m_ownsBuffer) {
        m_moduleBuffer->release(this, [this] { releaseModule(); });
    }
    forgetBuffer();
}

void BufferedCore::forgetBuffer()
{
    m_ownsBuffer = false;
    m_buffer = nullptr;
    m_length = 0;
    m_byRecord = false;
    m_controlState = Idle;
    endRun();
    m_startedRun = 0;
}

void* BufferedCore::buffer()
{
    const Lock lock(m_mutex);
    refresh();
    return m_buffer;
}

int32_t BufferedCore::capacity()
{
    const Lock lock(m_mutex);
    refresh();
    return m_length;
}

ErrorCode BufferedCore::GetBufferStatus(int32_t& count, int32_t& offset, uint32_t channel)
{
    const Lock lock(m_mutex);
    const EventStatus status = statusOf(EventId(dataEvent() + int32_t(channel)));
    count = int32_t(wholeScans(status.Words[DataCountWord]));
    offset = int32_t(status.Words[DataOffsetWord]);
    return Success;
}

// ---------------------------------------------------------------------------------------------
// Runs

ErrorCode BufferedCore::checkIdle()
{
    const ControlState state = m_control.getState();
    if (state == Uninited || m_control.isLeaving()) {
        return ErrorFuncNotInited;
    }
    return state == Running ? ErrorFuncBusy : Success;
}

ErrorCode BufferedCore::prepareAndStart()
{
    const Lock lock(m_mutex);
    const ErrorCode result = Prepare();
    return result ? result : startRun();
}

ErrorCode BufferedCore::startRun()
{
    const Lock lock(m_mutex);
    if (ErrorCode result = withBuffer([this] { return startModule(); })) {
        return result;
    }
    beginRun();
    m_controlState = Running;
    return Success;
}

ErrorCode BufferedCore::stopRun()
{
    const Lock lock(m_mutex);
    const ControlState state = m_control.getState();
    if (state < Prepared || (state != Running && m_buffered.preparesEachRun)) {
        endRun(); // a reader may wait for the coming one
        return Success;
    }
    const ErrorCode result = withBuffer([this] { return stopModule(StopAtOnce); });
    if (!ZelFailed(result)) {
        markStopped();
    }
    return result;
}

// The lock keeps the end of one run from being taken for that of the next.
void BufferedCore::refresh()
{
    const Lock lock(m_mutex);
    m_control.forgetLostWork();
    if (m_ownsBuffer && m_moduleBuffer->owner() != this) {
        onStopped();
        forgetBuffer();
    } else if (m_controlState == Running && hasStopped()) {
        onStopped();
        markStopped();
    }
}

bool BufferedCore::hasStarted()
{
    const Lock lock(m_mutex);
    return m_startedRun != 0;
}

bool BufferedCore::hasLaneStopped(uint32_t channel)
{
    return statusOf(EventId(m_buffered.stopped + int32_t(channel))).Words[m_buffered.stoppedWord] != 0;
}

void BufferedCore::beginRun()
{
    if (hasRunStarted()) {
        endRun();
    }
    m_startedRun = m_run;
}

// Its readers may still take what is left.
void BufferedCore::markStopped()
{
    m_controlState = Stopped;
    tellOutcome(Success);
}

void BufferedCore::endRun()
{
    m_run++;
    m_recordsRead = 0;
    tellOutcome(WarningFuncStopped);
}

void BufferedCore::tellOutcome(ErrorCode outcome)
{
    if (m_outcome) {
        *std::exchange(m_outcome, nullptr) = outcome;
    }
    m_changed.notify_all();
}

// ---------------------------------------------------------------------------------------------
// Binding to a device

void BufferedCore::select(DaqModule& module)
{
    m_moduleBuffer = &XDevHandles::BufferOf(module, m_buffered.buffer);
}

void BufferedCore::listenForReaders(std::span<const Lane> lanes)
{
    if (!m_buffered.hasReaders) {
        return;
    }
    EventLink& events = m_control.device().events();
    events.listen(EvtDeviceRemoved, ForReaders);
    events.listen(EvtDeviceReconnected, ForReaders); // who tells the driver of one must tell it of the other
    for (const Lane& lane : lanes) {
        events.listen(lane.event(dataEvent()), ForReaders);
        events.listen(lane.event(m_buffered.stopped), ForReaders);
    }
}

BufferedCore::Lock BufferedCore::leave()
{
    Lock lock(m_mutex);
    giveBack(); // which also ends a call of `runWithin`
    m_changed.wait(lock, [this] { return m_visits == 0; });
    clearSettings();
    m_moduleBuffer = nullptr;
    return lock;
}

// ---------------------------------------------------------------------------------------------
// Events

EventStatus BufferedCore::statusOf(EventId event)
{
    EventStatus status;
    readEventStatus(m_control.module(), event, status);
    return status;
}

void BufferedCore::acknowledge(Lane& lane, uint32_t count)
{
    lane.taken = true;
    clearEvent(m_control.module(), lane.event(dataEvent()), count);
}

void BufferedCore::handle(EventId event, std::span<Lane> lanes)
{
    const auto rule = std::ranges::find_if(m_buffered.events, [&](const BufferedEvent& candidate) {
        return uint32_t(event - candidate.event) < lanes.size();
    });
    if (rule == m_buffered.events.end() || !isPrepared()) {
        return;
    }
    Lane& lane = lanes[uint32_t(event - rule->event)];
    const bool reportsData = rule->how == BufferedEvent::Data;
    BufferedEventArgs args = {event};
    Lock lock(m_mutex); // the count must be that of the run which the handler is told of
    if (reportsData) {
        lane.taken = false;
        m_refilledRun = m_startedRun;
    }
    if (rule->tells >= BufferedEvent::Offset) {
        const EventStatus status = statusOf(lane.event(rule->status));
        const uint32_t count = status.Words[DataCountWord];
        args.offset = int32_t(status.Words[DataOffsetWord]);
        args.count =
            rule->tells >= BufferedEvent::Count ? int32_t(reportsData ? wholeScans(count) : count) : 0;
        args.markCount = rule->tells >= BufferedEvent::MarkCount ? int32_t(status.Words[MarkCountWord]) : 0;
    }
    lock.unlock();
    const DaqModule* const module = m_control.module().get();
    if (!reportsData || args.count != 0) {
        guarded([&] { report(rule->event, lane, args); });
    }
    lock.lock();
    m_refilledRun.reset();
    // A handler may have bound the control to another device.
    if (module == m_control.module().get() &&
        (rule->how == BufferedEvent::Acknowledge || (reportsData && !lane.taken))) {
        clearEvent(m_control.module(), event);
    }
}
