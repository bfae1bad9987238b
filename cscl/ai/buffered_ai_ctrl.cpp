#include "cscl/ai/buffered_ai_ctrl.h"

#include <algorithm>

#include "xdev/legacy/orvello3_adaptor.h"

namespace {

constexpr int32_t kStopsAcquisition = 2; // a trigger's action
constexpr int32_t kDefaultSamples = 1024;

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
    };
}
constexpr BufferedKind kBufferedAi = bufferedKind(kBufferedEvents, kStopWakes);
constexpr BufferedKind kWaveformAi = bufferedKind(kWaveformEvents, kDataWakes);

} // namespace

ErrorCode ClockedAiCtrl::readModule(Lane&, uint32_t& count, uint32_t elementSize, void* data,
                                    double* startTime, uint32_t* markCount, DataMark* marks)
{
    const bool raw = int32_t(elementSize) == sampleSize();
    return inputs().BfdAiGetData(count, raw ? data : nullptr, raw ? nullptr : static_cast<double*>(data),
                                 startTime, markCount, marks);
}

std::span<TriggerImpl> ClockedAiCtrl::triggers()
{
    const auto count = m_features.value<uint32_t>(CFG_FeatureTriggersCount);
    return {m_triggers, std::min<size_t>(count, std::size(m_triggers))};
}

// ---------------------------------------------------------------------------------------------
// Buffered control

BufferedAiCtrlImpl::BufferedAiCtrlImpl(const ControlKind& kind)
    : ClockedAiCtrl(kind, kBufferedAi)
{
}

void BufferedAiCtrlImpl::loadSettings()
{
    m_scanChannel.intervalCount = readValue<int32_t>(module(), CFG_RecordSectionLength, kDefaultSamples);
    m_scanChannel.samples = m_scanChannel.intervalCount ? 2 * m_scanChannel.intervalCount : kDefaultSamples;
    loadDelays();
}

ErrorCode BufferedAiCtrlImpl::prepareModule(uint32_t& length, void*& buffer)
{
    writeValue(module(), CFG_SectionDataCount, m_scanChannel.intervalCount * int32_t(m_scanCount));
    length = uint32_t(m_scanChannel.samples) * m_scanCount;
    return inputs().BfdAiPrepare(length, buffer);
}

// Brings the record in line with the scan channel: without an end, or one buffer of whole sections.
ErrorCode BufferedAiCtrlImpl::arrangeRecord(bool streaming)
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
            OnPropChanged(setting.id);
        }
    }
    return Success;
}

ErrorCode BufferedAiCtrlImpl::Start()
{
    const ErrorCode result = arrangeRecord(m_streaming);
    return result ? result : startWith([this] { return inputs().BfdAiStart(); });
}

ErrorCode BufferedAiCtrlImpl::RunOnce()
{
    const bool isOlder = module().getIntfType() == kOlderInterface;
    ErrorCode result = arrangeRecord(false);
    if (result == Success) {
        result = startWith([&] { return isOlder ? OV3AiRunOnce(inputs(), false) : inputs().BfdAiStart(); });
    }
    if (result != Success) {
        return result;
    }
    if (isOlder) { // the buffer is full
        m_state = Stopped;
        return Success;
    }
    result = waitForStop(m_lane);
    RefreshState();
    return result;
}

ErrorCode BufferedAiCtrlImpl::GetData(int32_t elementSize, int32_t count, void* data)
{
    return isElementSize(elementSize) ? readOnce(m_lane, uint32_t(elementSize), count, data)
                                      : ErrorFuncNotSpted;
}

// Before the control is prepared, what it will ask for.
int32_t BufferedAiCtrlImpl::getBufferCapacity()
{
    return capacity() ? capacity() : m_scanChannel.samples * int32_t(m_scanCount);
}

ErrorCode BufferedAiCtrlImpl::setStreaming(bool streaming)
{
    const ErrorCode refusal = checkRules(WhenNotRunning);
    if (!refusal) {
        m_streaming = streaming;
    }
    return refusal;
}

// ---------------------------------------------------------------------------------------------
// Waveform control

WaveformAiCtrlImpl::WaveformAiCtrlImpl(const ControlKind& kind)
    : ClockedAiCtrl(kind, kWaveformAi)
{
}

ErrorCode WaveformAiCtrlImpl::prepareModule(uint32_t& length, void*& buffer)
{
    // Around a stop trigger that lies within a record, samples are worth reading when the record is complete.
    const auto endsRecord = [](const TriggerImpl& trigger) {
        return trigger.delayCount != 0 && trigger.get(&TriggerIds::source) != 0 &&
               trigger.get(&TriggerIds::action) == kStopsAcquisition;
    };
    m_byRecord = m_record.get(CFG_RecordSectionCount) != 0 && std::ranges::any_of(triggers(), endsRecord);
    length = 0; // the module chooses
    return inputs().BfdAiPrepare(length, buffer);
}

ErrorCode WaveformAiCtrlImpl::Start()
{
    return startWith([this] { return inputs().BfdAiStart(); });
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
    return read(m_lane, uint32_t(elementSize), count, data, timeout, {returned, startTime, markCount, marks});
}
