// A buffered function from its preparation to its release.
#include "drivers/zelkoda/fused/buffered_function.h"

#include <ranges>

#include "drivers/zelkoda/fused/function_group.h"

namespace KodaFused {

BufferedFunction::BufferedFunction(const FunctionSpec& spec, const Chassis& chassis, FunctionGroup& group)
    : m_spec(spec)
    , m_chassis(chassis)
    , m_children(chassis.children(spec.type))
    , m_group(group)
    , m_window(m_children, spec.side)
    , m_monitors{EventMonitor([this](EventId id, uint32_t participant) { notify(id, participant); }),
                 EventMonitor([this](EventId id, uint32_t participant) { notify(id, participant); })}
{
}

const Child* BufferedFunction::firstChild() const
{
    const auto hasItems = [this](const Child& child) { return child.items(m_spec.side) != 0; };
    const auto first = std::ranges::find_if(m_children, hasItems);
    return first != m_children.end() ? &*first : nullptr;
}

bool BufferedFunction::anyChildIs(ControlState state) const
{
    return std::ranges::any_of(m_children, [&](const Child& child) { return stateOf(child) == state; });
}

bool BufferedFunction::isOver() const
{
    const auto canGoOn = [this](const Participant& participant) {
        const ControlState state = stateOf(participant.child);
        return state == Prepared || state == Running;
    };
    return childrenLag() ? !waits() : std::ranges::none_of(m_participants, canGoOn);
}

ErrorCode BufferedFunction::prepare(uint32_t& count, void*& buffer)
{
    const std::lock_guard hold(m_chassis);
    if (!m_chassis.writable()) {
        return ErrorPrivilegeNotHeld;
    }
    const bool usedByOthers = !prepared() && (anyChildIs(Prepared) || anyChildIs(Stopped));
    if (running() || usedByOthers) {
        return ErrorFuncBusy;
    }
    m_askedCount = count;
    m_start = Start::NotAsked;
    const ErrorCode result = prepareScan();
    count = prepared() ? m_ringScans * m_width : count;
    if (m_spec.isOutput()) {
        buffer = kNoSharedBuffer;
    } else {
        // The last child's. It does not hold fused scans, but tells the caller that there is something to
        // release.
        buffer = prepared() ? m_participants.back().ring : nullptr;
    }
    return result;
}

ErrorCode BufferedFunction::checkPrepared() const
{
    if (!m_chassis.writable()) {
        return ErrorPrivilegeNotHeld;
    }
    return prepared() ? Success : ErrorFuncNotInited;
}

// A start cannot wait for the end: the run may not begin before other functions are started too.
ErrorCode BufferedFunction::start(bool endless, bool asynchronous)
{
    const std::lock_guard hold(m_chassis);
    if (ErrorCode refusal = checkPrepared()) {
        return refusal;
    }
    if (running()) {
        return ErrorFuncBusy;
    }
    if (!asynchronous) {
        return ErrorParamNotSpted;
    }
    m_endless = endless;
    m_common = {};
    m_accounted = m_toldLost = 0;
    m_start = Start::Waiting;
    const ErrorCode result = m_group.start();
    if (ZelFailed(result) && !running()) {
        m_start = Start::NotAsked; // or the next start of another function would take it along
    }
    return prepared() ? result : ErrorFuncNotInited; // so the control learns that its ring is gone
}

ErrorCode BufferedFunction::stop(uint32_t action)
{
    const std::lock_guard hold(m_chassis);
    if (ErrorCode refusal = checkPrepared()) {
        return refusal;
    }
    return m_group.stop(action);
}

ErrorCode BufferedFunction::release()
{
    const std::lock_guard hold(m_chassis);
    if (ErrorCode refusal = checkPrepared()) {
        return refusal;
    }
    m_group.stop(StopAtOnce);
    releaseChildren();
    m_start = Start::NotAsked;
    return Success;
}

ErrorCode BufferedFunction::startChildren()
{
    m_filled = filledScans();
    if (ErrorCode refusal = watchAnew()) {
        return refusal;
    }
    m_start = Start::Done; // what the children tell from now on is of this run
    for (const Participant& participant : m_participants | std::views::reverse) {
        if (const ErrorCode result = m_spec.calls.start(participant.child, m_endless); ZelFailed(result)) {
            return result;
        }
    }
    return Success;
}

// An output that stops forgets how far its ring was filled.
void BufferedFunction::waitAgain()
{
    if (m_start != Start::Done) {
        return;
    }
    m_start = Start::Waiting;
    for (const Participant& participant : m_participants) {
        if (stateOf(participant.child) == Running) {
            m_spec.calls.stop(participant.child, StopAtOnce);
            acknowledge(participant, m_filled);
        }
    }
}

// Children that were never started tell of no end, so a program that waits for one hears it from us.
ErrorCode BufferedFunction::stopChildren(uint32_t action)
{
    ErrorCode first = Success;
    const bool wasAsked = asked();
    for (const Participant& participant : m_participants) {
        if (stateOf(participant.child) == Running) {
            keepFirst(first, m_spec.calls.stop(participant.child, action));
        }
    }
    if (m_start == Start::Waiting) {
        watchAnew(); // its end is told, although that of the run before was
        m_start = Start::CalledOff;
    } else if (m_start == Start::Done) {
        m_start = Start::NotAsked;
    }
    if (wasAsked && isOver()) {
        signalEnd();
    }
    return first;
}

} // namespace KodaFused
