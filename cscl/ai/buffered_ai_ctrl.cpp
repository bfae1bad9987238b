#include "cscl/ai/buffered_ai_ctrl.h"

#include <algorithm>

#include "xdev/legacy/orvello3_adaptor.h"

namespace {

constexpr BufferedEvent kBufferedEvents[] = {
    {.event = EvtBufferedAiDataReady, .how = BufferedEvent::Data, .arguments = 3},
    {.event = EvtBufferedAiOverrun, .how = BufferedEvent::Acknowledge, .arguments = 2},
    {.event = EvtBufferedAiCacheOverflow, .how = BufferedEvent::Acknowledge},
    {.event = EvtBufferedAiStopped, .arguments = 3},
    {.event = EvtBufferedAiBurnOut, .how = BufferedEvent::Acknowledge},
};
constexpr BufferedEvent kWaveformEvents[] = {
    kBufferedEvents[0],
    kBufferedEvents[1],
    kBufferedEvents[2],
    kBufferedEvents[3],
    {.event = EvtBufferedAiBurnOut, .how = BufferedEvent::Acknowledge, .arguments = 1},
    {.event = EvtBufferedAiTimeStampOverrun},
    {.event = EvtBufferedAiTimeStampCacheOverflow},
    {.event = EvtBufferedAiMarkOverrun},
};

constexpr EventId kStopWakes[] = {EvtBufferedAiStopped};
constexpr EventId kDataWakes[] = {EvtBufferedAiDataReady, EvtBufferedAiStopped};

constexpr BufferedKind bufferedKind(std::span<const BufferedEvent> events, std::span<const EventId> wakes)
{
    return {
        .events = events,
        .wakes = wakes,
        .stopped = EvtBufferedAiStopped,
        .stoppedWord = 3,
        .scanCount = CFG_ScanChannelCount,
        .scanMethod = CFG_FeatureChannelScanMethod,
        .triggerCount = CFG_FeatureTriggersCount,
    };
}
constexpr BufferedKind kBufferedAi = bufferedKind(kBufferedEvents, kStopWakes);
constexpr BufferedKind kWaveformAi = bufferedKind(kWaveformEvents, kDataWakes);

} // namespace

ErrorCode ClockedAiCtrl::readModule(Lane&, uint32_t& count, uint32_t elementSize, void* data,
                                    double* startTime, uint32_t* markCount, DataMark* marks)
{
    const bool raw = elementSize == m_sampleSize;
    return inputs().BfdAiGetData(count, raw ? data : nullptr, raw ? nullptr : static_cast<double*>(data),
                                 startTime, markCount, marks);
}

// ---------------------------------------------------------------------------------------------
// Buffered control

BufferedAiCtrlImpl::BufferedAiCtrlImpl(const ControlKind& kind)
    : ClockedAiCtrl(kind, kBufferedAi)
{
}

void BufferedAiCtrlImpl::loadSettings()
{
    m_scanChannel.load(readValue<int32_t>(module(), CFG_RecordSectionLength, kDefaultSamples));
    loadDelays();
}

void BufferedAiCtrlImpl::beforeRelease()
{
    ClockedAiCtrl::beforeRelease();
    m_scanChannel.clear();
}

ErrorCode BufferedAiCtrlImpl::prepareModule(uint32_t& length, void*& buffer)
{
    const ErrorCode result = m_scanChannel.apply(m_scanCount, length);
    return result ? result : inputs().BfdAiPrepare(length, buffer);
}

// Prepares with a record that is in line with the scan channel: without an end, or one buffer of whole
// sections.
ErrorCode BufferedAiCtrlImpl::prepareRecord(bool streaming)
{
    if (ErrorCode result = checkIdle()) {
        return result;
    }
    const int32_t interval = m_scanChannel.intervalCount;
    const int32_t sections = interval > 0 ? std::max(1, m_scanChannel.samples / interval) : 1;
    const struct {
        PropertyId id;
        int32_t value;
    } record[] = {
        {CFG_RecordSectionLength, interval},
        {CFG_RecordSectionCount, streaming ? 0 : sections},
        {CFG_RecordCycles, 1},
    };
    for (const auto& setting : record) {
        if (readValue<int32_t>(module(), setting.id) != setting.value) {
            writeValue(module(), setting.id, setting.value);
            OnPropChanged();
        }
    }
    return Prepare();
}

ErrorCode BufferedAiCtrlImpl::Start()
{
    const Lock lock(m_mutex);
    const ErrorCode result = prepareRecord(isStreaming());
    return result ? result : run([this] { return inputs().BfdAiStart(); });
}

ErrorCode BufferedAiCtrlImpl::RunOnce()
{
    Visit visit(*this);
    if (ErrorCode result = prepareRecord(false)) {
        return result;
    }
    if (module().getIntfType() == kOlderInterface) {
        return runWithin(visit, [this] { return OV3AiRunOnce(inputs(), false); });
    }
    const ErrorCode result = run([this] { return inputs().BfdAiStart(); });
    return result ? result : waitForStop(visit);
}

ErrorCode BufferedAiCtrlImpl::GetData(int32_t elementSize, uint32_t count, void* data)
{
    return isElementSize(elementSize) ? readOnce(m_lanes[0], uint32_t(elementSize), count, data)
                                      : ErrorFuncNotSpted;
}

// Before the control is prepared, what it will ask for.
int32_t BufferedAiCtrlImpl::getBufferCapacity()
{
    return capacity() ? capacity() : int32_t(uint32_t(m_scanChannel.samples) * m_scanCount);
}

// ---------------------------------------------------------------------------------------------
// Waveform control

WaveformAiCtrlImpl::WaveformAiCtrlImpl(const ControlKind& kind)
    : ClockedAiCtrl(kind, kWaveformAi)
{
}

ErrorCode WaveformAiCtrlImpl::prepareModule(uint32_t& length, void*& buffer)
{
    m_byRecord = m_record.get(CFG_RecordSectionCount) != 0 && hasStopTrigger();
    length = 0; // the module chooses
    return inputs().BfdAiPrepare(length, buffer);
}

ErrorCode WaveformAiCtrlImpl::Start()
{
    return prepareAndRun([this] { return inputs().BfdAiStart(); });
}

ErrorCode WaveformAiCtrlImpl::GetData(int32_t elementSize, int32_t count, void* data, int32_t timeout,
                                      int32_t* returned, double* startTime, int32_t* markCount,
                                      DataMark* marks)
{
    if (!isElementSize(elementSize)) {
        if (returned) {
            *returned = 0;
        }
        return ErrorFuncNotSpted;
    }
    return read(m_lanes[0], uint32_t(elementSize), count, data, timeout,
                {returned, startTime, markCount, marks});
}
