// The buffer, the runs and the events of a buffered control. Its waits stand in buffered_waits.cpp.
#include "cscl/base/buffered_core.h"

#include <algorithm>
#include <utility>

#include "cscl/base/event_monitor.h"
#include "user/guarded.h"
#include "xdev/event_status.h"
#include "xdev/prop_access.h"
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
    const uint32_t removals = m_control.removals();
    void* buffer = nullptr;
    const ErrorCode result = m_moduleBuffer->prepare(this, buffer, [&](void*& ring) {
        const std::unique_lock settings = lockProperties(m_control.module()); // other controls set them, too
        const ErrorCode refusal = applySettings(length);
        return refusal ? refusal : prepareModule(length, ring);
    });
    if (ZelFailed(result)) {
        refresh(); // the buffer of before may be gone
        return result;
    }
    if (m_run.hasStarted()) {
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
ErrorCode BufferedCore::prepareToWrite()
{
    const Lock lock(m_mutex);
    const bool isNeeded = needsPreparation();
    if (m_run.refilled && KernEventMonitor::IsDispatcher() && (isNeeded || m_run.refilled != m_run.number)) {
        return WarningFuncStopped;
    }
    return isNeeded ? Prepare() : Success;
}

void BufferedCore::allowNextRun()
{
    if (KernEventMonitor::IsDispatcher()) {
        m_run.refilled.reset();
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
    m_run.started = 0;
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
    const auto start = [this] { return withBuffer([this] { return startModule(); }); };
    if (ErrorCode result = m_control.device().events().startRun(start)) {
        return result;
    }
    beginRun();
    m_controlState = Running;
    return Success;
}

ErrorCode BufferedCore::stopRun()
{
    const Lock lock(m_mutex);
    allowNextRun();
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

bool BufferedCore::hasLaneStopped(uint32_t channel)
{
    return statusOf(EventId(m_buffered.stopped + int32_t(channel))).Words[m_buffered.stoppedWord] != 0;
}

void BufferedCore::beginRun()
{
    if (m_run.hasStarted()) {
        endRun();
    }
    m_run.started = m_run.number;
}

// Its readers may still take what is left.
void BufferedCore::markStopped()
{
    m_controlState = Stopped;
    tellOutcome(Success);
}

void BufferedCore::endRun()
{
    m_run.number++;
    m_run.recordsRead = 0;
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
    const DaqModule* const module = m_control.module().get();
    const BufferedEventArgs told = tell(event, *rule, lane);
    const Lock lock(m_mutex);
    if (module != m_control.module().get()) {
        return; // a handler has bound the control to another device
    }
    if (rule->how == BufferedEvent::Acknowledge) {
        clearEvent(m_control.module(), event, uint32_t(told.count), uint32_t(told.offset));
    } else if (rule->how == BufferedEvent::Data && !lane.taken) {
        clearEvent(m_control.module(), event);
    }
}

// Answers what the handlers were told of the present run. That is nothing when the event belongs to the one
// before, or when they have begun another.
BufferedEventArgs BufferedCore::tell(EventId event, const BufferedEvent& rule, Lane& lane)
{
    const EventLink& events = m_control.device().events();
    const bool reportsData = rule.how == BufferedEvent::Data;
    BufferedEventArgs args = {event};
    Lock lock(m_mutex); // the count must be that of the run which the handler is told of
    lane.taken = false;
    if (!m_run.hasEvents() || events.isOfFormerRun()) {
        return args;
    }
    if (rule.how != BufferedEvent::Plain) { // those tell of the end
        m_run.refilled = m_run.started;
    }
    if (rule.tells >= BufferedEvent::Offset) {
        const EventStatus status = statusOf(lane.event(rule.status));
        const uint32_t count = status.Words[DataCountWord];
        args.offset = int32_t(status.Words[DataOffsetWord]);
        args.count =
            rule.tells >= BufferedEvent::Count ? int32_t(reportsData ? wholeScans(count) : count) : 0;
        args.markCount = rule.tells >= BufferedEvent::MarkCount ? int32_t(status.Words[MarkCountWord]) : 0;
    }
    lock.unlock();
    if (!reportsData || args.count != 0) {
        guarded([&] { report(rule.event, lane, args); });
    }
    lock.lock();
    m_run.refilled.reset();
    return events.isOfFormerRun() ? BufferedEventArgs{event} : args;
}
