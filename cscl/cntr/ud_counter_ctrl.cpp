#include "cscl/cntr/ud_counter_ctrl.h"

#include "cscl/base/event_monitor.h"
#include "xdev/event_status.h"

namespace {

ErrorCode startUpDown(DaqCtModule& counters, uint32_t start, uint32_t count)
{
    return counters.UdStart(start, count, 1);
}

} // namespace

UdCounterCtrlImpl::UdCounterCtrlImpl(const ControlKind& kind)
    : InstantCntrCtrlImpl(kind, startUpDown, EvtUdIndex0)
{
}

ErrorCode UdCounterCtrlImpl::onSelected()
{
    const ErrorCode result = InstantCntrCtrlImpl::onSelected();
    m_snapCount = 0;
    for (int32_t counter = 0; counter < counterCount(); counter++) {
        m_snapCount += counterKinds(module(), counter) & CtrlUdCounter ? 1 : 0;
    }
    return result;
}

ErrorCode UdCounterCtrlImpl::ValueReset()
{
    return IsValidChannel() ? counters()->UdResetValue(uint32_t(m_channelStart), uint32_t(m_channelCount))
                            : ErrorFuncNotInited;
}

// ---------------------------------------------------------------------------------------------
// Compare values

ErrorCode UdCounterCtrlImpl::compareTable(TableOperation operation, int32_t counter, uint32_t count,
                                          uint32_t* table)
{
    return IsValidChannel() ? (counters().get()->*operation)(uint32_t(counter), count, table)
                            : ErrorFuncNotInited;
}

ErrorCode UdCounterCtrlImpl::compareInterval(IntervalOperation operation, int32_t counter, uint32_t start,
                                             uint32_t increment, int32_t count)
{
    constexpr int32_t kEndless = -1;
    if (!IsValidChannel()) {
        return ErrorFuncNotInited;
    }
    return count < kEndless
               ? ErrorParamOutOfRange
               : (counters().get()->*operation)(uint32_t(counter), start, increment, uint32_t(count));
}

ErrorCode UdCounterCtrlImpl::CompareClear(int32_t counter)
{
    return IsValidChannel() ? counters()->CCmpClear(uint32_t(counter)) : ErrorFuncNotInited;
}

// ---------------------------------------------------------------------------------------------
// Snaps

ErrorCode UdCounterCtrlImpl::checkSnapSource(EventId source)
{
    if (!IsValidChannel()) {
        return ErrorFuncNotInited;
    }
    DaqProperty sources(module(), CFG_FeatureSnapEventSources);
    return std::ranges::count(sources.elements<EventId>(), source) ? Success : ErrorParamNotSpted;
}

ErrorCode UdCounterCtrlImpl::SnapStart(EventId source)
{
    if (const ErrorCode refusal = checkSnapSource(source)) {
        return refusal;
    }
    if (const ErrorCode failure = events().listen(source, ForHandlers)) {
        stopListeningToSnap(source);
        return failure;
    }
    std::unique_lock lock(m_snapsLock);
    if (m_snaps.contains(source)) {
        return Success;
    }
    clearEvent(module(), source); // of the time before
    uint32_t* counts = nullptr;
    const ErrorCode result =
        counters()->CtSnapStart(source, uint32_t(m_channelStart), uint32_t(m_channelCount), &counts, nullptr);
    if (!ZelFailed(result)) {
        m_snaps[source] = counts;
        return result;
    }
    lock.unlock();
    stopListeningToSnap(source);
    return result;
}

ErrorCode UdCounterCtrlImpl::SnapStop(EventId source)
{
    if (const ErrorCode refusal = checkSnapSource(source)) {
        return refusal;
    }
    {
        const std::lock_guard lock(m_snapsLock);
        if (m_snaps.erase(source) == 0) {
            return Success;
        }
    }
    // First the module, which a handler that is waited for may let go of.
    const ErrorCode result = counters()->CtSnapStop(source);
    stopListeningToSnap(source);
    return ZelFailed(result) ? result : Success;
}

void UdCounterCtrlImpl::stopListeningToSnap(EventId source)
{
    const std::vector<EventId> heardAnyway = kernelEvents(EvtUdIndex0);
    if (!std::ranges::count(heardAnyway, source)) {
        events().stop(source, ForHandlers);
    }
}

// ---------------------------------------------------------------------------------------------
// Events

std::vector<EventId> UdCounterCtrlImpl::kernelEvents(EventId)
{
    std::vector<EventId> events;
    for (EventId ofCounter0 : {EvtUdIndex0, EvtCntPatternMatch0, EvtCntCompareTableEnd0}) {
        const std::vector<EventId> family = InstantCntrCtrlImpl::kernelEvents(ofCounter0);
        events.insert(events.end(), family.begin(), family.end());
    }
    return events;
}

void UdCounterCtrlImpl::removeEventHandler(EventId event, ZelEventHandler handler, void* user)
{
    InstantCntrCtrlImpl::removeEventHandler(event, handler, user);
    if (event == EvtUdIndex0 && !UserEventManager::IsExist(sender(), event)) {
        stopEvents();
    }
}

void UdCounterCtrlImpl::stopEvents()
{
    InstantCntrCtrlImpl::stopEvents();
    std::map<EventId, const uint32_t*> snaps;
    {
        const std::lock_guard lock(m_snapsLock);
        snaps.swap(m_snaps);
    }
    for (const auto& snap : snaps) {
        counters()->CtSnapStop(snap.first);
    }
}

void UdCounterCtrlImpl::OnKernEvent(EventId event)
{
    UdCntrEventArgs args = {event, 0, {}};
    if (event >= EvtCntPatternMatch0 && event <= EvtCntCompareTableEnd7) {
        const uint32_t counter = uint32_t(event - EvtCntPatternMatch0) % MAX_CNTR_CH_COUNT;
        if (counters()->CCmpMatchedDataGet(counter, args.Data[0], args.Data[1]) == Success) {
            args.Length = 2;
        }
    } else {
        const std::lock_guard lock(m_snapsLock);
        const auto snap = m_snaps.find(event);
        if (snap != m_snaps.end() && snap->second) {
            args.Length = int32_t(m_snapCount);
            std::copy_n(snap->second, m_snapCount, args.Data);
        }
    }
    fireAndClear(EvtUdIndex0, event, &args);
}
