// The buffer, the runs and the events of a buffered control. Its waits stand in buffered_waits.cpp.
#include "cscl/base/buffered_core.h"

#include <algorithm>

#include "cscl/base/event_monitor.h"
#include "user/guarded.h"
#include "user/platform.h"
#include "xdev/event_status.h"
#include "xdev/prop_access.h"
#include "xdev/xdev_handles.h"

BufferedCore::BufferedCore(DaqCtrlBaseImpl& control, std::atomic<ControlState>& state,
                           const BufferedKind& kind)
    : m_control(control)
    , m_buffered(kind)
    , m_controlState(state)
{
    for (uint32_t channel = 0; Lane & lane : m_lanes) {
        lane.channel = channel++;
    }
}

// ---------------------------------------------------------------------------------------------
// The buffer

// A prepared control keeps its buffer, if it has got one, until a setting changes.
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
    return state < Prepared || m_length == 0 || (state == Stopped && m_buffered.preparesEachRun);
}

void BufferedCore::allowNextRun()
{
    if (KernEventMonitor::IsDispatcher()) {
        m_run.refilled = 0;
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
    m_moduleBuffer->release(this, [this] { return guarded([this] { return releaseModule(); }); });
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
    const EventStatus status = statusOf(m_lanes[channel].event(dataEvent()));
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
    const auto start = [this] {
        const ErrorCode result = startModule();
        if (result == Success) {
            m_controlState = Running; // before another control may look (`stopCall`)
        }
        return result;
    };
    if (ErrorCode result = m_control.device().events().startRun([&] { return withBuffer(start); })) {
        return result;
    }
    beginRun();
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
    } else if (m_controlState == Running &&
               std::ranges::all_of(lanes(), [this](const Lane& lane) { return hasStopped(lane); })) {
        onStopped();
        markStopped();
    }
}

bool BufferedCore::hasStopped(const Lane& lane)
{
    return !lane.takesPart || statusOf(lane.event(m_buffered.stopped)).Words[m_buffered.stoppedWord] != 0;
}

void BufferedCore::beginRun()
{
    if (m_run.hasStarted()) {
        endRun();
    }
    m_run.started = m_run.number;
    for (Lane& lane : lanes()) {
        lane.late = 0;
        lane.endTold = {};
    }
}

// Readers may still take what a stopped run has left.
void BufferedCore::markStopped()
{
    m_controlState = Stopped;
    m_run.stopped = m_run.started;
    m_changed.notify_all();
}

void BufferedCore::endRun()
{
    m_run.number++;
    m_run.recordsRead = 0;
    m_changed.notify_all();
}

// ---------------------------------------------------------------------------------------------
// Binding to a device

void BufferedCore::select(DaqModule& module)
{
    m_moduleBuffer = &XDevHandles::BufferOf(module, m_buffered.buffer);
}

void BufferedCore::listenForReaders()
{
    if (!m_buffered.hasReaders) {
        return;
    }
    EventLink& events = m_control.device().events();
    events.listen(EvtDeviceRemoved, ForReaders);
    events.listen(EvtDeviceReconnected, ForReaders); // who tells the driver of one must tell it of the other
    for (const Lane& lane : lanes()) {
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

void BufferedCore::handle(EventId event)
{
    const auto rule = std::ranges::find_if(m_buffered.events, [&](const BufferedEvent& candidate) {
        return uint32_t(event - candidate.event) < m_buffered.laneCount;
    });
    if (rule == m_buffered.events.end()) {
        return;
    }
    Lane& lane = m_lanes[event - rule->event];
    if (rule->how != BufferedEvent::End) {
        handle(*rule, lane);
    } else if (showsStop(lane, event)) {
        // The kernel driver may signal what came before the end later, and the end once more.
        for (const BufferedEvent& each : std::span(m_buffered.events.begin(), rule + 1)) {
            if (each.how == BufferedEvent::End ||
                (each.how == BufferedEvent::Data && m_buffered.hasReaders)) {
                handle(each, lane);
            }
        }
    }
}

void BufferedCore::handle(const BufferedEvent& rule, Lane& lane)
{
    const EventId event = lane.event(rule.event);
    Lock lock(m_mutex); // the count must be that of the run which the handler is told of
    const bool isTold = rule.how == BufferedEvent::End && lane.endTold >= rule.event;
    if (!isPrepared() || !lane.takesPart || isTold) {
        return;
    }
    const DaqModule* const module = m_control.module().get();
    const BufferedEventArgs told = tell(lock, event, rule, lane);
    if (module != m_control.module().get()) {
        return; // a handler has bound the control to another device
    }
    if (rule.how == BufferedEvent::Acknowledge) {
        clearEvent(m_control.module(), event, uint32_t(told.count), uint32_t(told.offset));
    } else if (rule.how == BufferedEvent::Data && !lane.taken) {
        clearEvent(m_control.module(), event);
    }
}

// Answers what the handlers were told of the present run. That is nothing when the event belongs to the one
// before, or when they have begun another. They are called without the lock.
BufferedEventArgs BufferedCore::tell(Lock& lock, EventId event, const BufferedEvent& rule, Lane& lane)
{
    const EventLink& events = m_control.device().events();
    lane.taken = false;
    const bool isData = rule.how == BufferedEvent::Data;
    if (!m_run.hasEvents() || events.isOfFormerRun() || (isData && lane.endTold == m_buffered.stopped)) {
        return {event};
    }
    BufferedEventArgs args = argumentsOf(event, rule, lane);
    if (rule.how == BufferedEvent::End) {
        lane.endTold = rule.event;
    } else {
        m_run.refilled = m_run.started;
    }
    lock.unlock();
    if (!isData || args.count != 0) {
        guarded([&] { report(rule.event, lane, args); });
    }
    lock.lock();
    m_run.refilled = 0;
    if (rule.event == m_buffered.underrun) {
        lane.late -= std::min(lane.late, uint32_t(args.count));
    }
    return events.isOfFormerRun() ? BufferedEventArgs{event} : args;
}

// An end may be signalled before the state shows it. The stop comes again then, behind the device's other
// events, and tells of all.
bool BufferedCore::showsStop(const Lane& lane, EventId event)
{
    Lock lock(m_mutex);
    if (m_run.stopped >= m_run.started || hasStopped(lane)) {
        return true;
    }
    if (event == lane.event(m_buffered.stopped) && !m_control.device().events().isOfFormerRun()) {
        lock.unlock();
        zelPlatform.pause(1000);
        KernEventMonitor::Repeat();
    }
    return false;
}

BufferedEventArgs BufferedCore::argumentsOf(EventId event, const BufferedEvent& rule, const Lane& lane)
{
    BufferedEventArgs args = {event};
    if (rule.tells == BufferedEvent::Nothing) {
        return args;
    }
    EventStatus status = statusOf(lane.event(rule.status));
    uint32_t& count = status.Words[DataCountWord];
    if (rule.how == BufferedEvent::Data) {
        count = wholeScans(count);
    } else if (rule.event == m_buffered.underrun) {
        count += lane.late;
    }
    args.offset = int32_t(status.Words[DataOffsetWord]);
    args.count = rule.tells >= BufferedEvent::Count ? int32_t(count) : 0;
    args.markCount = rule.tells >= BufferedEvent::MarkCount ? int32_t(status.Words[MarkCountWord]) : 0;
    return args;
}
