// The calls of a buffered control that wait, for data or for the end of a run, and those that carry data.
#include <algorithm>

#include "cscl/base/buffered_core.h"
#include "cscl/base/event_monitor.h"
#include "user/guarded.h"
#include "xdev/event_status.h"

namespace {

// What a waiter needs may come without an event: the dispatcher thread is busy, or is the waiter itself, or
// somebody else has taken the buffer.
constexpr auto kLongestWait = std::chrono::milliseconds(10);

// Some modules count in 32 bits how far they are ahead, and lose count when nobody asks. But who asks during
// a run gives up the section that is being written over, so that is rare.
constexpr uint32_t kMostUnasked = 1u << 30; // samples

} // namespace

// ---------------------------------------------------------------------------------------------
// Visits

BufferedCore::Visit::Visit(BufferedCore& core)
    : m_core(core)
    , m_lock(core.m_mutex)
{
    core.refresh();
    m_run = core.m_run.number;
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
    const Clock::time_point now = Clock::now();
    if (m_core.m_control.isLeaving()) {
        return WarningFuncStopped;
    }
    if (now >= end) {
        return WarningFuncTimeout;
    }
    m_core.m_changed.wait_until(m_lock, std::min(end, now + kLongestWait));
    m_core.refresh();
    return m_core.m_run.number == m_run ? Success : WarningFuncStopped;
}

// Readers of a lane take turns. A read by a program's handler does not wait for its turn: the reader that has
// it may be waiting for an event, which only the handler's own thread can bring.
ErrorCode BufferedCore::Visit::takeTurn(Lane& lane, Clock::time_point end)
{
    if (KernEventMonitor::IsDispatcher()) {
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

ErrorCode BufferedCore::Visit::callUnlocked(const std::function<ErrorCode()>& call)
{
    m_lock.unlock();
    const ErrorCode result = guarded(std::cref(call));
    m_lock.lock();
    return result;
}

void BufferedCore::Visit::endCall()
{
    const auto hasEnded = [this] { return m_core.m_callsInModule == 0 || m_core.m_run.hasStarted(); };
    while (!m_core.m_changed.wait_for(m_lock, kLongestWait, hasEnded)) {
        m_core.stopCall();
    }
}

// Another control may have taken the buffer before the hardware began, which then plays that. Once the other
// one has a run of its own, the call is about to leave.
void BufferedCore::stopCall()
{
    const auto* const owner = static_cast<const BufferedCore*>(m_moduleBuffer->owner());
    m_moduleBuffer->use(owner, [&] {
        const bool isOwnRun = owner == this || (owner && !owner->isPlaying());
        return isOwnRun ? stopModule(StopAtOnce) : Success;
    });
}

void BufferedCore::wake()
{
    const Lock lock(m_mutex);
    m_unasked += uint32_t(m_length); // that may have come since the last event
    if (m_run.hasEvents() && m_unasked > kMostUnasked) {
        m_unasked = 0;
        statusOf(m_lanes[0].event(m_buffered.stopped));
    }
    m_changed.notify_all();
}

// The buffer stays until the handlers have returned, so one that waits in the module needs a stop.
void BufferedCore::sendWaitersHome()
{
    Visit visit(*this);
    endRun();
    visit.endCall();
}

// ---------------------------------------------------------------------------------------------
// Waiting for the stop

ErrorCode BufferedCore::waitForStop(Visit& visit)
{
    const uint32_t thisRun = m_run.started;
    refresh();
    while (m_run.stopped < thisRun) {
        if (m_run.number != thisRun || m_control.isRemoved() || m_control.isLeaving()) {
            return WarningFuncStopped;
        }
        visit.wait();
    }
    return Success;
}

ErrorCode BufferedCore::runWithin(Visit& visit, const std::function<ErrorCode()>& run)
{
    const ErrorCode refusal = withBuffer([this] {
        m_callsInModule++; // before another control may look (`stopCall`)
        return Success;
    });
    if (refusal) {
        return refusal;
    }
    beginRun();
    const uint32_t thisRun = m_run.started;
    const ErrorCode result = m_control.device().events().startRun([&] { return visit.callUnlocked(run); });
    m_callsInModule--;
    refresh();
    // A setting that was changed meanwhile still needs a new preparation.
    if (result == Success && m_run.started == thisRun && m_controlState != Idle) {
        markStopped();
    }
    return result;
}

// ---------------------------------------------------------------------------------------------
// Reading

// Tells the module how much was read or written.
void BufferedCore::acknowledge(Lane& lane, uint32_t count)
{
    lane.taken = true;
    clearEvent(m_control.module(), lane.event(dataEvent()), count);
}

// Reads what there is.
ErrorCode BufferedCore::take(Lane& lane, Wanted& wanted)
{
    uint32_t count = wanted.count;
    uint32_t marks = wanted.markRoom;
    const auto read = [&] {
        const ErrorCode result = readModule(lane, count, wanted.elementSize, wanted.data, wanted.startTime,
                                            wanted.marks ? &marks : nullptr, wanted.marks);
        if (!ZelFailed(result)) {
            acknowledge(lane, count);
        }
        return result;
    };
    const ErrorCode result = m_moduleBuffer ? m_moduleBuffer->read(this, read) : read();
    if (ZelFailed(result)) {
        return result;
    }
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

// Takes at least what the module tells that it has. It gives one record at a time, nothing when it only
// leaves one that was read before, and less when samples are written over during the copy.
ErrorCode BufferedCore::takeReady(Lane& lane, Wanted& wanted)
{
    uint32_t ready = statusOf(lane.event(dataEvent())).Words[DataCountWord];
    for (uint32_t emptyReads = 0;;) {
        const uint32_t before = wanted.count;
        const ErrorCode result = take(lane, wanted);
        const uint32_t taken = before - wanted.count;
        emptyReads = taken == 0 ? emptyReads + 1 : 0;
        if (result != Success || wanted.count < m_scanCount || taken >= ready || emptyReads > 1) {
            return result;
        }
        ready -= taken;
    }
}

ErrorCode BufferedCore::readOnce(Lane& lane, uint32_t elementSize, uint32_t count, void* data)
{
    const Lock lock(m_mutex);
    Wanted wanted = {elementSize, count, static_cast<uint8_t*>(data)};
    return takeReady(lane, wanted);
}

ErrorCode BufferedCore::read(Lane& lane, uint32_t elementSize, int32_t count, void* data, int32_t timeout,
                             ReadResult answer)
{
    const auto end =
        timeout < 0 ? Clock::time_point::max() : Clock::now() + std::chrono::milliseconds(timeout);
    const uint32_t room = answer.markCount && answer.marks ? uint32_t(std::max(0, *answer.markCount)) : 0;
    Wanted wanted = {elementSize, 0, static_cast<uint8_t*>(data), answer.startTime, room, answer.marks};
    uint32_t asked = 0;
    // The counts are answered whatever happens.
    const ErrorCode result = guarded([&] {
        wanted.count = asked = countOf(count, data);
        Visit visit(*this);
        const ErrorCode turn = visit.takeTurn(lane, end);
        return turn ? turn : readUntil(end, visit, lane, wanted);
    });
    if (answer.count) {
        *answer.count = int32_t(asked - wanted.count);
    }
    if (answer.markCount) {
        *answer.markCount = int32_t(room - wanted.markRoom);
    }
    return result;
}

ErrorCode BufferedCore::readUntil(Clock::time_point end, Visit& visit, Lane& lane, Wanted& wanted)
{
    for (;;) {
        const EventStatus status = statusOf(lane.event(m_buffered.stopped));
        const bool stopped =
            m_controlState == Stopped || m_control.isRemoved() || status.Words[m_buffered.stoppedWord] != 0;
        const uint32_t wantedBefore = wanted.count;
        if (!m_byRecord || stopped || m_run.recordsRead < status.Words[RecordCountWord]) {
            const ErrorCode result = takeReady(lane, wanted);
            m_run.recordsRead += result == WarningRecordEnd;
            if (wanted.count == 0 || result != Success) {
                return result;
            }
        }
        if (!stopped) {
            if (ErrorCode result = visit.wait(end)) {
                return result;
            }
        } else if (wanted.count == wantedBefore) {
            return WarningFuncStopped;
        }
    }
}

// ---------------------------------------------------------------------------------------------
// Writing

ErrorCode BufferedCore::write(Lane& lane, uint32_t count, void* raw, double* scaled)
{
    const Lock lock(m_mutex);
    const bool isNeeded = needsPreparation();
    // The run may have ended while the handler was at work, and the program may have prepared the next one.
    if (m_run.refilled && KernEventMonitor::IsDispatcher() && (isNeeded || m_run.refilled != m_run.number)) {
        return WarningFuncStopped;
    }
    if (ErrorCode result = isNeeded ? Prepare() : Success) {
        return result;
    }
    if (!lane.takesPart) {
        return ErrorFuncNotInited;
    }
    uint32_t taken = count;
    const uint32_t missed = statusOf(lane.event(m_buffered.underrun)).Words[DataCountWord];
    const ErrorCode result = withBuffer([&] { return writeModule(lane, taken, raw, scaled); });
    if (!ZelFailed(result)) {
        lane.late += std::min(taken, missed);
        acknowledge(lane, taken);
    }
    return result == Success && taken < count ? WarningParamOutOfRange : result;
}
