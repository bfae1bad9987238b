#include "cscl/ai/buffered_ai_ctrl.h"

#include <algorithm>
#include <array>

#include "xdev/legacy/orvello3_adaptor.h"

namespace {

constexpr const auto& kShared = kInputEvents<EvtBufferedAiDataReady>;

constexpr BufferedEvent kBufferedEvents[] = {
    kShared[0], kShared[1], kShared[2], kShared[3], {EvtBufferedAiBurnOut, BufferedEvent::Acknowledge},
};
constexpr BufferedEvent kWaveformEvents[] = {
    kShared[0],
    kShared[1],
    kShared[2],
    kShared[3],
    {EvtBufferedAiBurnOut, BufferedEvent::Acknowledge, BufferedEvent::Offset},
    {EvtBufferedAiTimeStampOverrun},
    {EvtBufferedAiTimeStampCacheOverflow},
    {EvtBufferedAiMarkOverrun},
};

constexpr BufferedKind bufferedKind(std::span<const BufferedEvent> events)
{
    return {.events = events,
            .hasReaders = true,
            .stopped = EvtBufferedAiStopped,
            .stoppedWord = InputStoppedWord};
}
constexpr BufferedKind kBufferedAi = bufferedKind(kBufferedEvents);
constexpr BufferedKind kWaveformAi = bufferedKind(kWaveformEvents);

constexpr ScanIds kScan = {CFG_ScanChannelCount, CFG_FeatureChannelScanMethod, CFG_FeatureTriggersCount};

} // namespace

ClockedAiCtrl::ClockedAiCtrl(const ControlKind& kind, const BufferedKind& buffered)
    : Buffered(kind, buffered, kScan)
{
}

ErrorCode ClockedAiCtrl::readModule(Lane&, uint32_t& count, uint32_t elementSize, void* data,
                                    double* startTime, uint32_t* markCount, DataMark* marks)
{
    const bool raw = elementSize == m_sampleSize;
    return inputs()->BfdAiGetData(count, raw ? data : nullptr, raw ? nullptr : static_cast<double*>(data),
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
    ScanCore::loadSettings();
    m_scanChannel.load(readValue<int32_t>(module(), CFG_RecordSectionLength, kDefaultSamples));
}

ErrorCode BufferedAiCtrlImpl::applySettings(uint32_t& length)
{
    ScanCore::applySettings(length);
    if (ErrorCode result = m_scanChannel.apply(m_scanCount, length)) {
        return result;
    }
    const uint64_t record = uint64_t(setRecord()) * m_scanCount;
    length = uint32_t(std::clamp<uint64_t>(record, length, INT32_MAX));
    return Success;
}

void BufferedAiCtrlImpl::clearSettings()
{
    ScanCore::clearSettings();
    m_scanChannel.clear();
}

// Gives the module a record without an end, or one that fills the buffer: with whole sections, or else with a
// single one. Answers how many scans the sections of a buffer take, since some devices lengthen them. While a
// program reads a section of an endless run, there must be room for the next one.
int64_t BufferedAiCtrlImpl::setRecord()
{
    const bool isEndless = isStreaming() && !m_runsOnce;
    const int32_t samples = std::max<int32_t>(0, m_scanChannel.samples);
    int32_t section = m_scanChannel.intervalCount;
    if (section <= 0 || (section > samples && samples != 0)) {
        section = isEndless ? samples - samples / 2 : samples;
    }
    const auto read = [this](PropertyId id) { return readValue<int32_t>(module(), id); };
    const auto record = [&] {
        return std::array{read(CFG_RecordSectionLength), read(CFG_RecordSectionCount),
                          read(CFG_RecordCycles)};
    };
    const auto setLength = [&](int32_t scans) {
        writeValue(module(), CFG_RecordSectionLength, scans);
        return std::max(1, read(CFG_RecordSectionLength));
    };
    const auto before = record();
    int32_t length = setLength(section);
    if (!isEndless && samples % length != 0) {
        length = setLength(samples);
    }
    const int32_t sections =
        isEndless ? std::max(samples / std::max(1, section), 2) : std::max(samples / length, 1);
    writeValue(module(), CFG_RecordSectionCount, isEndless ? 0 : sections);
    writeValue(module(), CFG_RecordCycles, 1);
    if (record() != before) {
        OnPropChanged();
    }
    return samples != 0 ? int64_t(sections) * length : 0; // the module chooses
}

ErrorCode BufferedAiCtrlImpl::prepareRun(bool runsOnce)
{
    if (ErrorCode result = checkIdle()) {
        return result;
    }
    m_runsOnce = runsOnce;
    setRecord(); // another control may have set its own since the last preparation
    return Prepare();
}

ErrorCode BufferedAiCtrlImpl::Start()
{
    const Lock lock(m_mutex);
    const ErrorCode result = prepareRun(false);
    return result ? result : startRun();
}

ErrorCode BufferedAiCtrlImpl::RunOnce()
{
    Visit visit(*this);
    if (ErrorCode result = prepareRun(true)) {
        return result;
    }
    if (module()->getIntfType() == kOlderInterface) {
        const ErrorCode result = runWithin(visit, [this] { return OV3AiRunOnce(inputs(), false); });
        return result == Success && capacity() == 0 ? WarningFuncStopped : result; // the buffer is gone
    }
    const ErrorCode result = startRun();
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
    if (const int32_t prepared = capacity()) {
        return prepared;
    }
    return int32_t(std::clamp<int64_t>(int64_t(m_scanChannel.samples) * readScanCount(), 0, INT32_MAX));
}

// ---------------------------------------------------------------------------------------------
// Waveform control

WaveformAiCtrlImpl::WaveformAiCtrlImpl(const ControlKind& kind)
    : ClockedAiCtrl(kind, kWaveformAi)
{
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
