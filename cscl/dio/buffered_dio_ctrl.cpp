#include "cscl/dio/buffered_dio_ctrl.h"

namespace {

constexpr BufferedEvent kInputEvents[] = {
    {.event = EvtBufferedDiDataReady, .how = BufferedEvent::Data, .arguments = 3},
    {.event = EvtBufferedDiOverrun, .how = BufferedEvent::Acknowledge, .arguments = 2},
    {.event = EvtBufferedDiCacheOverflow, .how = BufferedEvent::Acknowledge},
    {.event = EvtBufferedDiStopped, .arguments = 3},
};
constexpr EventId kInputWakes[] = {EvtBufferedDiDataReady, EvtBufferedDiStopped};

constexpr BufferedKind kInput = {
    .events = kInputEvents,
    .wakes = kInputWakes,
    .stopped = EvtBufferedDiStopped,
    .stoppedWord = 3,
    .scanCount = CFG_DiScanPortCount,
    .scanMethod = CFG_FeatureDiPortScanMethod,
    .triggerCount = CFG_FeatureDiTriggersCount,
};

constexpr BufferedEvent kOutputEvents[] = {
    {.event = EvtBufferedDoDataTransmitted, .how = BufferedEvent::Data, .arguments = 2},
    {.event = EvtBufferedDoUnderrun, .how = BufferedEvent::Acknowledge, .arguments = 2},
    {.event = EvtBufferedDoCacheEmptied, .how = BufferedEvent::Acknowledge},
    {.event = EvtBufferedDoTransStopped, .status = EvtBufferedDoDataTransmitted, .arguments = 2},
    {.event = EvtBufferedDoStopped, .status = EvtBufferedDoDataTransmitted, .arguments = 2},
};

constexpr BufferedKind kOutput = {
    .events = kOutputEvents,
    .stopped = EvtBufferedDoStopped,
    .stoppedWord = 0,
    .scanCount = CFG_DoScanPortCount,
    .scanMethod = CFG_FeatureDoPortScanMethod,
};

} // namespace

// ---------------------------------------------------------------------------------------------
// Input

BufferedDiCtrlImpl::BufferedDiCtrlImpl(const ControlKind& kind)
    : Buffered(kind, kInput)
{
}

ErrorCode BufferedDiCtrlImpl::prepareModule(uint32_t& length, void*& buffer)
{
    m_byRecord = m_scanPort.value<int32_t>(kDiScanPort.cycles, 1) == 1 &&
                 m_scanPort.value<int32_t>(kDiScanPort.sectionCount) != 0 && hasStopTrigger();
    return dio().BfdDiPrepare(length, buffer);
}

ErrorCode BufferedDiCtrlImpl::Start()
{
    return prepareAndRun([this] { return dio().BfdDiStart(); });
}

ErrorCode BufferedDiCtrlImpl::Stop()
{
    return stopWith([this] { return dio().BfdDiStop(); });
}

ErrorCode BufferedDiCtrlImpl::GetData(int32_t count, uint8_t* data, int32_t timeout, int32_t* returned,
                                      double* startTime, int32_t* markCount, DataMark* marks)
{
    return read(m_lanes[0], sizeof *data, count, data, timeout, {returned, startTime, markCount, marks});
}

ErrorCode BufferedDiCtrlImpl::readModule(Lane&, uint32_t& count, uint32_t, void* data, double* startTime,
                                         uint32_t* markCount, DataMark* marks)
{
    return dio().BfdDiGetData(count, data, startTime, markCount, marks);
}

// ---------------------------------------------------------------------------------------------
// Output

BufferedDoCtrlImpl::BufferedDoCtrlImpl(const ControlKind& kind)
    : Buffered(kind, kOutput)
{
}

ErrorCode BufferedDoCtrlImpl::prepareModule(uint32_t& length, void*& buffer)
{
    return dio().BfdDoPrepare(length, buffer);
}

ErrorCode BufferedDoCtrlImpl::RunOnce()
{
    return isEndless() || m_scanPort.value<int32_t>(kDoScanPort.cycles, 1) == 0 ? ErrorPropValueConflict
                                                                                : Buffered::RunOnce();
}

ErrorCode BufferedDoCtrlImpl::SetData(uint32_t count, uint8_t* data)
{
    return write(m_lanes[0], count, data, nullptr);
}

ErrorCode BufferedDoCtrlImpl::writeModule(uint32_t& count, void* raw, double*)
{
    return dio().BfdDoSetData(count, raw);
}
