#include "cscl/cntr/ud_counter_ctrl.h"

#include "cscl/base/event_monitor.h"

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
    uint32_t count = 0;
    for (int32_t counter = 0; counter < counterCount(); counter++) {
        count += counterKinds(module(), counter) & CtrlUdCounter ? 1 : 0;
    }
    m_snapCount = count;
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

ErrorCode UdCounterCtrlImpl::startSnapshots(DaqModule& module, EventId source,
                                            std::span<const std::byte>& memory)
{
    uint32_t* counts = nullptr;
    const ErrorCode result = static_cast<DaqCtModule&>(module).CtSnapStart(
        source, uint32_t(m_channelStart), uint32_t(m_channelCount), &counts, nullptr);
    if (!ZelFailed(result) && counts) {
        memory = std::as_bytes(std::span(counts, m_snapCount));
    }
    return result;
}

ErrorCode UdCounterCtrlImpl::SnapStart(EventId source)
{
    const ErrorCode refusal = checkSnapSource(source);
    return refusal ? refusal : m_snapshots.start(source);
}

ErrorCode UdCounterCtrlImpl::SnapStop(EventId source)
{
    const ErrorCode refusal = checkSnapSource(source);
    return refusal ? refusal : m_snapshots.stop(source);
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
        endSnapshots();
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
        const size_t size = m_snapshots.copy(event, std::as_writable_bytes(std::span(args.Data)));
        args.Length = int32_t(size / sizeof *args.Data);
    }
    fireAndClear(EvtUdIndex0, event, &args);
}
