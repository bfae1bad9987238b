#include "cscl/dio/buffered_dio_ctrl.h"

namespace {

constexpr BufferedKind kInput = {
    .events = kInputEvents<EvtBufferedDiDataReady>,
    .hasReaders = true,
    .stopped = EvtBufferedDiStopped,
    .stoppedWord = InputStoppedWord,
};
constexpr ScanIds kInputScan = {CFG_DiScanPortCount, CFG_FeatureDiPortScanMethod, CFG_FeatureDiTriggersCount};

constexpr BufferedKind kOutput = {
    .events = kOutputEvents<EvtBufferedDoDataTransmitted>,
    .stopped = EvtBufferedDoStopped,
    .stoppedWord = kOutputStoppedWord,
    .underrun = EvtBufferedDoUnderrun,
    .buffer = ModuleBuffer::OfDigitalOutputs,
};
constexpr ScanIds kOutputScan = {CFG_DoScanPortCount, CFG_FeatureDoPortScanMethod};

} // namespace

// ---------------------------------------------------------------------------------------------
// Input

BufferedDiCtrlImpl::BufferedDiCtrlImpl(const ControlKind& kind)
    : Buffered(kind, kInput, kInputScan)
{
}

bool BufferedDiCtrlImpl::readsByRecord()
{
    return m_scanPort.value<int32_t>(kDiScanPort.cycles, 1) == 1 &&
           m_scanPort.value<int32_t>(kDiScanPort.sectionCount) != 0 && hasStopTrigger();
}

ErrorCode BufferedDiCtrlImpl::GetData(int32_t count, uint8_t* data, int32_t timeout, int32_t* returned,
                                      double* startTime, int32_t* markCount, DataMark* marks)
{
    return read(m_lanes[0], sizeof *data, count, data, timeout, {returned, startTime, markCount, marks});
}

ErrorCode BufferedDiCtrlImpl::readModule(Lane&, uint32_t& count, uint32_t, void* data, double* startTime,
                                         uint32_t* markCount, DataMark* marks)
{
    return dio()->BfdDiGetData(count, data, startTime, markCount, marks);
}

// ---------------------------------------------------------------------------------------------
// Output

BufferedDoCtrlImpl::BufferedDoCtrlImpl(const ControlKind& kind)
    : Buffered(kind, kOutput, kOutputScan)
{
}

ErrorCode BufferedDoCtrlImpl::prepareModule(uint32_t& length, void*& buffer)
{
    loadRecord();
    return dio()->BfdDoPrepare(length, buffer);
}

void BufferedDoCtrlImpl::loadRecord()
{
    m_sectionCount = m_scanPort.value<int32_t>(kDoScanPort.sectionCount);
    m_cycles = m_scanPort.value<int32_t>(kDoScanPort.cycles, 1);
}

bool BufferedDoCtrlImpl::hasEnd()
{
    if (!isPrepared()) {
        loadRecord();
    }
    return m_sectionCount != 0 && m_cycles != 0;
}

ErrorCode BufferedDoCtrlImpl::SetData(uint32_t count, uint8_t* data)
{
    return write(m_lanes[0], count, data, nullptr);
}

ErrorCode BufferedDoCtrlImpl::sendToModule(uint32_t& count, void* raw, double*)
{
    return dio()->BfdDoSetData(count, raw);
}
