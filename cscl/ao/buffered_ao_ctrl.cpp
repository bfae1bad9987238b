#include "cscl/ao/buffered_ao_ctrl.h"

namespace {

constexpr BufferedKind kBufferedAo = {
    .events = kOutputEvents<EvtBufferedAoDataTransmitted>,
    .stopped = EvtBufferedAoStopped,
    .stoppedWord = kOutputStoppedWord,
    .underrun = EvtBufferedAoUnderrun,
};
constexpr ScanIds kScan = {CFG_ScanChannelCount, CFG_FeatureChannelScanMethod};

} // namespace

BufferedAoCtrlImpl::BufferedAoCtrlImpl(const ControlKind& kind)
    : Buffered(kind, kBufferedAo, kScan)
{
}

void BufferedAoCtrlImpl::loadSettings()
{
    ScanCore::loadSettings();
    const int32_t section = readValue<int32_t>(module(), CFG_SectionDataCount, kDefaultSamples);
    m_scanChannel.load(section / int32_t(m_scanCount));
}

ErrorCode BufferedAoCtrlImpl::applySettings(uint32_t& length)
{
    ScanCore::applySettings(length);
    return m_scanChannel.apply(m_scanCount, length);
}

void BufferedAoCtrlImpl::clearSettings()
{
    ScanCore::clearSettings();
    m_scanChannel.clear();
}

ErrorCode BufferedAoCtrlImpl::SetData(int32_t elementSize, uint32_t count, void* data)
{
    if (elementSize > 0 && uint32_t(elementSize) < m_sampleSize) {
        return ErrorFuncNotSpted; // the array is shorter than what would be copied
    }
    const bool scaled = elementSize == int32_t(sizeof(double));
    return write(m_lanes[0], count, scaled ? nullptr : data, scaled ? static_cast<double*>(data) : nullptr);
}

ErrorCode BufferedAoCtrlImpl::sendToModule(uint32_t& count, void* raw, double* scaled)
{
    return outputs()->BfdAoSetData(count, raw, scaled);
}

ErrorCode BufferedAoCtrlImpl::scale(double* values, void* samples, uint32_t count, uint32_t& position)
{
    return outputs()->BfdAoScaleData(values, samples, count, &position);
}
