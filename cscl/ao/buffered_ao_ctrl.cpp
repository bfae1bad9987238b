#include "cscl/ao/buffered_ao_ctrl.h"

namespace {

constexpr BufferedEvent kEvents[] = {
    {.event = EvtBufferedAoDataTransmitted, .how = BufferedEvent::Data, .arguments = 2},
    {.event = EvtBufferedAoUnderrun, .how = BufferedEvent::Acknowledge, .arguments = 2},
    {.event = EvtBufferedAoCacheEmptied, .how = BufferedEvent::Acknowledge},
    {.event = EvtBufferedAoTransStopped, .status = EvtBufferedAoDataTransmitted, .arguments = 2},
    {.event = EvtBufferedAoStopped, .status = EvtBufferedAoDataTransmitted, .arguments = 2},
};

constexpr BufferedKind kBufferedAo = {
    .events = kEvents,
    .stopped = EvtBufferedAoStopped,
    .stoppedWord = 0,
    .scanCount = CFG_ScanChannelCount,
    .scanMethod = CFG_FeatureChannelScanMethod,
};

} // namespace

BufferedAoCtrlImpl::BufferedAoCtrlImpl(const ControlKind& kind)
    : Buffered(kind, kBufferedAo)
{
}

void BufferedAoCtrlImpl::loadSettings()
{
    const int32_t section = readValue<int32_t>(module(), CFG_SectionDataCount, kDefaultSamples);
    m_scanChannel.load(section / int32_t(m_scanCount));
    loadDelays();
}

void BufferedAoCtrlImpl::beforeRelease()
{
    Buffered::beforeRelease();
    m_scanChannel.clear();
}

ErrorCode BufferedAoCtrlImpl::prepareModule(uint32_t& length, void*& buffer)
{
    const ErrorCode result = m_scanChannel.apply(m_scanCount, length);
    return result ? result : outputs().BfdAoPrepare(length, buffer);
}

ErrorCode BufferedAoCtrlImpl::SetData(int32_t elementSize, uint32_t count, void* data)
{
    const bool scaled = elementSize == int32_t(sizeof(double));
    return write(m_lanes[0], count, scaled ? nullptr : data, scaled ? static_cast<double*>(data) : nullptr);
}

ErrorCode BufferedAoCtrlImpl::writeModule(uint32_t& count, void* raw, double* scaled)
{
    return outputs().BfdAoSetData(count, raw, scaled);
}

ErrorCode BufferedAoCtrlImpl::scale(double* values, void* samples, uint32_t count, uint32_t& position)
{
    return outputs().BfdAoScaleData(values, samples, count, &position);
}
