#include "cscl/cntr/buffered_cntr_ctrl.h"

#include "cscl/base/event_monitor.h"
#include "xdev/event_status.h"

namespace {

constexpr BufferedEvent kReadingEvents[] = {
    {EvtCiDataReady, BufferedEvent::Data, BufferedEvent::Count},
    {EvtCiOverrun, BufferedEvent::Acknowledge, BufferedEvent::Count},
    {EvtCiCacheOverflow, BufferedEvent::Acknowledge},
    {EvtCntrStopped, BufferedEvent::End, BufferedEvent::Count},
};
constexpr BufferedEvent kPlayingEvents[] = {
    {EvtCoDataTransmitted, BufferedEvent::Data, BufferedEvent::Count},
    {EvtCoUnderrun, BufferedEvent::Acknowledge, BufferedEvent::Count},
    {EvtCoCacheEmptied, BufferedEvent::Acknowledge, BufferedEvent::Count},
    {EvtCoTransStopped, BufferedEvent::End, BufferedEvent::Count, EvtCoDataTransmitted},
    {EvtCntrStopped, BufferedEvent::End, BufferedEvent::Count, EvtCoDataTransmitted},
};

constexpr BufferedKind kInput = {
    .events = kReadingEvents,
    .hasReaders = true,
    .stopped = EvtCntrStopped,
    .stoppedWord = kCounterStoppedWord,
    .preparesEachRun = true,
    .laneCount = MAX_CNTR_CH_COUNT,
};
constexpr BufferedKind kOutput = {
    .events = kPlayingEvents,
    .stopped = EvtCntrStopped,
    .stoppedWord = kOutputStoppedWord,
    .preparesEachRun = true,
    .laneCount = MAX_CNTR_CH_COUNT,
    .underrun = EvtCoUnderrun,
};

// clang-format off
constexpr CounterData kCounterData[] = {
    {CtrlBfdEventCounter, kInput,  CFG_FeatureEcSampleClkSourceOfCounter0, sizeof(uint32_t)},
    {CtrlBfdPwMeter,      kInput,  CFG_FeaturePiSampleClkSourceOfCounter0, sizeof(PulseWidth)},
    {CtrlBfdPwModulator,  kOutput, CFG_FeaturePoSampleClkSourceOfCounter0, sizeof(PulseWidth)},
    {CtrlBfdUdCounter,    kInput,  CFG_FeatureUdSampleClkSourceOfCounter0, sizeof(uint32_t)},
};
// clang-format on

const CounterData& dataOf(const ControlKind& kind)
{
    return *std::ranges::find(kCounterData, kind.bit, &CounterData::kind);
}

} // namespace

BfdCntrCtrlImpl::BfdCntrCtrlImpl(const ControlKind& kind)
    : Buffered(kind, dataOf(kind).buffered)
    , m_data(dataOf(kind))
{
}

// ---------------------------------------------------------------------------------------------
// The counters that take part

ErrorCode BfdCntrCtrlImpl::setChannelStart(int32_t start)
{
    const int32_t countBefore = m_channelCount;
    const ErrorCode result = chooseCounters(CFG_ScanChannelStart, sizeof start, &start);
    return result == Success && m_channelCount < countBefore ? WarningPropValueOutOfRange : result;
}

ErrorCode BfdCntrCtrlImpl::setChannelCount(int32_t count)
{
    return chooseCounters(CFG_ScanChannelCount, sizeof count, &count);
}

ErrorCode BfdCntrCtrlImpl::getChannelMap(uint32_t count, uint8_t* map)
{
    if (!isSelected()) {
        return m_features.map(CFG_ScanEnabledChannels, count, map);
    }
    const Lock lock(m_mutex);
    return DefCopyPtr(m_chosen.data(), uint32_t(counterCount()), map, count);
}

ErrorCode BfdCntrCtrlImpl::setChannelMap(uint32_t count, const uint8_t* map)
{
    if (const ErrorCode refusal = checkRules(WhenSelected | WhenNotRunning)) {
        return refusal;
    }
    if (!map) {
        return ErrorBufferIsNull;
    }
    if (count < uint32_t(counterCount())) {
        return ErrorBufferTooSmall;
    }
    return chooseCounters(CFG_ScanEnabledChannels, count, map);
}

// By a property of the module, which has the last word.
ErrorCode BfdCntrCtrlImpl::chooseCounters(PropertyId id, uint32_t size, const void* value)
{
    if (!isSelected()) {
        return ErrorFuncNotInited;
    }
    const Lock lock(m_mutex);
    const std::unique_lock settings = lockProperties(module());
    restoreCounters();
    const ErrorCode result = m_features.setMap(id, size, value);
    if (!ZelFailed(result)) {
        loadCounters();
    }
    return result;
}

BfdCntrCtrlImpl::CounterMap BfdCntrCtrlImpl::readCounters()
{
    CounterMap map = {};
    m_features.map(CFG_ScanEnabledChannels, uint32_t(map.size()), map.data());
    return map;
}

void BfdCntrCtrlImpl::loadCounters()
{
    m_chosen = readCounters();
    const auto first = std::ranges::find_if(m_chosen, std::identity());
    if (first != m_chosen.end()) {
        m_channelStart = int32_t(first - m_chosen.begin());
        m_channelCount = int32_t(m_chosen.end() - first - std::count(first, m_chosen.end(), 0));
    }
}

// Another control may have chosen others since. If not, the module keeps the range as it was written, so that
// a program may set start and count in either order.
ErrorCode BfdCntrCtrlImpl::restoreCounters()
{
    const bool isSame = readCounters() == m_chosen;
    return isSame ? Success
                  : m_features.setMap(CFG_ScanEnabledChannels, uint32_t(counterCount()), m_chosen.data());
}

BfdCntrCtrlImpl::Lane* BfdCntrCtrlImpl::findLane(int32_t channel)
{
    return channel >= 0 && channel < counterCount() ? &m_lanes[channel] : nullptr;
}

// ---------------------------------------------------------------------------------------------
// Settings

void BfdCntrCtrlImpl::loadSettings()
{
    m_channelStart = readValue<int32_t>(module(), CFG_ScanChannelStart);
    m_channelCount = readValue<int32_t>(module(), CFG_ScanChannelCount);
    loadCounters();
    m_record.sectionLength = readOfFirst(CFG_RecordSectionLengthes);
    m_record.sectionCount = readOfFirst(CFG_RecordSectionCounts);
    m_sampleClkSrc = SignalDrop(readOfFirst(CFG_SamplingClockSources, m_sampleClkSrc));
    // A source that is not offered gives way to the first one that is.
    DaqProperty offered(module(), sampleClockSources());
    const std::span<SignalDrop> sources = offered.elements<SignalDrop>();
    if (!sources.empty() && !std::ranges::count(sources, m_sampleClkSrc.load())) {
        m_sampleClkSrc = sources.front();
    }
}

ErrorCode BfdCntrCtrlImpl::setSampleClkSrc(SignalDrop source)
{
    if (const ErrorCode refusal = checkRules(WhenNotRunning)) {
        return refusal;
    }
    DaqProperty offered(module(), sampleClockSources());
    if (!std::ranges::count(offered.elements<SignalDrop>(), source)) {
        return ErrorPropValueNotSpted;
    }
    m_sampleClkSrc = source;
    return writeElement<int32_t>(module(), CFG_SamplingClockSources, uint32_t(m_channelStart), source);
}

TriggerImpl* BfdCntrCtrlImpl::trigger(int32_t index)
{
    return size_t(uint32_t(index)) < std::size(m_triggers) ? &m_triggers[index] : nullptr;
}

// ---------------------------------------------------------------------------------------------
// Running

ErrorCode BfdCntrCtrlImpl::applySettings(uint32_t& length)
{
    if (m_samples < 0) {
        return ErrorParamOutOfRange;
    }
    ErrorCode result = restoreCounters();
    for (uint32_t counter = 0; counter < m_chosen.size() && !ZelFailed(result); counter++) {
        if (m_chosen[counter]) {
            result = prepareCounter(counter);
        }
    }
    length = uint32_t(m_samples);
    return ZelFailed(result) ? result : Success;
}

ErrorCode BfdCntrCtrlImpl::prepareModule(uint32_t& length, void*& buffer)
{
    const ErrorCode result = counters()->BfdCtPrepare(length);
    if (!ZelFailed(result)) {
        for (Lane& lane : m_lanes) {
            lane.takesPart = m_chosen[lane.channel];
        }
    } else if (counters()->BfdCtGetState() == Idle) {
        buffer = nullptr; // the module has given up all rings
    }
    m_record.sectionLength = readOfFirst(CFG_RecordSectionLengthes, m_record.sectionLength);
    return result;
}

ErrorCode BfdCntrCtrlImpl::prepareCounter(uint32_t counter)
{
    const struct {
        PropertyId list;
        int32_t value;
    } settings[] = {
        {CFG_BufferedModeOfCounters, WantedCapability(kind().bit)},
        {CFG_RecordSectionLengthes, m_record.sectionLength},
        {CFG_RecordSectionCounts, m_record.sectionCount},
        {CFG_SamplingClockSources, m_sampleClkSrc},
    };
    for (const auto& setting : settings) {
        const ErrorCode result = writeElement(module(), setting.list, counter, setting.value);
        if (ZelFailed(result)) {
            return result;
        }
    }
    const bool hasTriggers = m_features.value<int32_t>(CFG_FeatureTriggersCount) > 0;
    return hasTriggers ? m_triggers[0].copyTo(counter) : Success;
}

ErrorCode BfdCntrCtrlImpl::startModule()
{
    // Without a counter or a pulse nothing was prepared, and the module would start what it had before.
    if (capacity() == 0) {
        return ErrorFuncNotInited;
    }
    // The last run may have left a flag.
    for (const Lane& lane : m_lanes) {
        for (const BufferedEvent& rule : m_buffered.events) {
            if (lane.takesPart && UserEventManager::IsExist(sender(), rule.event)) {
                clearEvent(module(), lane.event(rule.event));
            }
        }
    }
    return counters()->BfdCtStart();
}

void BfdCntrCtrlImpl::report(EventId event, const Lane& lane, BufferedEventArgs& args)
{
    BfdCntrEventArgs counterArgs = {args.id, int32_t(lane.channel), args.offset, args.count};
    fire(event, &counterArgs);
}

// ---------------------------------------------------------------------------------------------
// Data

ErrorCode BfdCntrInputCtrlImpl::GetData(int32_t channel, int32_t count, void* data, int32_t timeout,
                                        int32_t* returned)
{
    if (Lane* const lane = findLane(channel)) {
        return read(*lane, m_data.valueSize, count, data, timeout, {returned});
    }
    if (returned) {
        *returned = 0;
    }
    return ErrorParamOutOfRange;
}

ErrorCode BfdCntrInputCtrlImpl::readModule(Lane& lane, uint32_t& count, uint32_t, void* data, double*,
                                           uint32_t*, DataMark*)
{
    // The module may still have a buffer of an earlier run, with samples of another size.
    if (isSelected() && (capacity() == 0 || !lane.takesPart)) {
        return ErrorFuncNotInited;
    }
    return counters()->BfdCtGetData(lane.channel, count, data, nullptr, nullptr);
}

ErrorCode BfdCntrCtrlImpl::getBufferStatus(int32_t channel, int32_t& count, int32_t& offset)
{
    return findLane(channel) ? GetBufferStatus(count, offset, uint32_t(channel)) : ErrorParamOutOfRange;
}

// ---------------------------------------------------------------------------------------------
// Pulse-width modulation

void BfdPwModulatorCtrlImpl::loadSettings()
{
    BfdCntrCtrlImpl::loadSettings();
    m_record.sectionCount = 1;
    m_samples = 2 * std::clamp<int32_t>(m_record.sectionLength, 0, INT32_MAX / 2);
}

ErrorCode BfdPwModulatorCtrlImpl::setIntervalCount(int32_t count)
{
    if (const ErrorCode refusal = checkRules(WhenNotRunning)) {
        return refusal;
    }
    const ErrorCode result =
        writeElement(module(), CFG_RecordSectionLengthes, uint32_t(m_channelStart), count);
    if (ZelFailed(result)) {
        return result;
    }
    m_record.sectionLength = count;
    return Success;
}

ErrorCode BfdPwModulatorCtrlImpl::SetData(int32_t channel, uint32_t count, void* data)
{
    Lane* const lane = findLane(channel);
    return lane ? write(*lane, count, data, nullptr) : ErrorParamOutOfRange;
}

ErrorCode BfdPwModulatorCtrlImpl::writeModule(Lane& lane, uint32_t& count, void* pulses, double*)
{
    return capacity() == 0 ? ErrorFuncNotInited : counters()->BfdCtSetData(lane.channel, pulses, count);
}
