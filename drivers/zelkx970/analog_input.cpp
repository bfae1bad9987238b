#include "drivers/zelkx970/analog_input.h"

#include <math.h>

#include <algorithm>
#include <bit>

#include "user/platform.h"

namespace {

// Fields of the shared block
constexpr uint32_t kConverters = 0x40; // that one channel can use
constexpr uint32_t kHighestBaseRate = 0x48;
constexpr uint32_t kLowestBaseRate = 0x50;
constexpr uint32_t kHighestRate = 0x58; // samples a second of all channels together
constexpr uint32_t kLowestRate = 0x60;  // and of one
constexpr uint32_t kCodeBits = 0x68;
constexpr uint32_t kCodeMask = 0x6C;
constexpr uint32_t kHasHysteresis = 0x70;

constexpr uint32_t kFirstSample = 0x110; // registers: the latest sample of each channel
constexpr uint32_t kTooHigh = 0x138;     // a bit for each channel that has still too much voltage

constexpr double kTriggerFilter = 50e3;      // Hz
constexpr uint32_t kProtectionTime = 10'000; // microseconds until the card has looked at a channel

constexpr EventRow kEventRows[] = {
    {EvtBufferedAiCacheOverflow, 2},
    {EvtBufferedAiBurnOut, 3, 4}, // and three overruns: time stamps, their cache, marks
};
constexpr EventSpec kEvents = {kInputState.events, kEventRows};

// The trigger's filter is fixed.
ErrorCode filterFrequencyOfTriggers(const PropertyAccess& access)
{
    if (access.reads()) {
        return access.answer(kTriggerFilter);
    }
    double frequency;
    if (ErrorCode result = access.take(frequency)) {
        return result;
    }
    return frequency == kTriggerFilter ? Success : WarningPropValueOutOfRange;
}

} // namespace

Kx970Inputs::Kx970Inputs(DeviceModule& device, const AiSpec& spec, const BufferedInputSpec& bufferedSpec)
    : AiModule(device, spec, bufferedSpec)
    , m_clocks(device)
    , m_events(m_kernel, kEvents)
{
    m_spec.codeBits = m_kernel.read<uint32_t>(kCodeBits);
    m_spec.codeMask = m_kernel.read<uint16_t>(kCodeMask);
    if (m_kernel.read<uint32_t>(kHasHysteresis) == 0) {
        m_spec.triggerHysteresis = {};
    }
    rebuildMaps();
    for (uint32_t channel = 0; channel < m_spec.channels; channel++) {
        m_coupling[channel] = uint8_t(settingOf(Coupling, channel));
        m_impedance[channel] = uint8_t(settingOf(Impedance, channel));
    }
}

// The maps stay: they hold the ranges that the program has chosen, which the block may not show.
void Kx970Inputs::reload()
{
    m_buffered.reload();
    if (m_kernel.writable()) {
        m_clocks.serveAcquisition(); // when this fails, the first use tries again and tells
    }
}

// ---------------------------------------------------------------------------------------------
// Channel settings

// The three that decide what an input can stand go together.
void Kx970Inputs::completeRequest(ChannelRequest& request) const
{
    const ChannelRequest asked = request;
    const auto complete = [&](Setting setting, uint32_t channel, uint32_t chosen) {
        if (!asked.changes(setting)) {
            request.set(setting, channel, chosen);
        }
    };
    if (!asked.changes(Gain) && !asked.changes(Coupling) && !asked.changes(Impedance)) {
        return;
    }
    for (uint32_t channel = 0; channel < m_spec.channels; channel++) {
        complete(Gain, channel, mapOf(channel).gain());
        complete(Coupling, channel, m_coupling[channel]);
        complete(Impedance, channel, m_impedance[channel]);
    }
}

// A channel that protects itself keeps the map of the range that the program has chosen.
ErrorCode Kx970Inputs::settingsTaken(const ChannelRequest& request)
{
    for (uint32_t i = 0; i < request.count; i++) {
        const uint32_t channel = request.first + i;
        const uint8_t* settings = request.settings[i];
        if (request.changes(Gain) && settings[Gain] != mapOf(channel).gain()) {
            buildMap(channel, *VrgFindItemByGain(settings[Gain], m_spec.ranges.data(),
                                                 uint32_t(m_spec.ranges.size())));
        }
        if (request.changes(Coupling)) {
            m_coupling[channel] = settings[Coupling];
        }
        if (request.changes(Impedance)) {
            m_impedance[channel] = settings[Impedance];
        }
    }
    return m_clocks.updateInputs();
}

ErrorCode Kx970Inputs::checkInputs(uint32_t start, uint32_t count) const
{
    for (uint32_t i = 0; i < count; i++) {
        const uint32_t channel = (start + i) % m_spec.channels;
        if (m_impedance[channel] == Impedance50Ohm && m_coupling[channel] != CouplingDirect) {
            return ErrorCouplingNotAvailableIn50ohmMode;
        }
        if (m_impedance[channel] == Impedance50Ohm && mapOf(channel).range() == V_Neg10To10) {
            return ErrorVrgNotAvailableIn50ohmMode;
        }
    }
    return Success;
}

// The card has moved the channel to its widest range.
bool Kx970Inputs::isProtected(uint32_t channel) const
{
    return settingOf(Gain, channel) != mapOf(channel).gain();
}

// Back to the range that the program has chosen.
void Kx970Inputs::requestRange(uint32_t channel)
{
    ChannelRequest request = {.first = channel, .count = 1};
    request.set(Gain, 0, mapOf(channel).gain());
    if (m_impedance[channel] == Impedance50Ohm) {
        request.set(Impedance, 0, Impedance50Ohm);
    }
    configure(request);
}

// ---------------------------------------------------------------------------------------------
// Instant reads

// One physical channel after the other, also where two form a pair.
ErrorCode Kx970Inputs::readChannels(uint32_t start, uint32_t count, void* raw, double* scaled)
{
    if (m_kernel.writable()) {
        if (ErrorCode result = m_clocks.serveReads()) {
            return result;
        }
    }
    if (ErrorCode result = checkInputs(start, count)) {
        return result;
    }
    for (uint32_t i = 0; i < count; i++) {
        const uint32_t channel = (start + i) % m_spec.channels;
        const Sample sample = takeSample(channel);
        m_lastCodes[channel] = sample.code;
        static_cast<uint16_t*>(raw)[i] = sample.code;
        if (scaled) {
            scaled[i] = sample.value;
        }
    }
    return Success;
}

// Whoever has opened the device with `ModeRead` takes the channels as they are.
Kx970Inputs::Sample Kx970Inputs::takeSample(uint32_t channel)
{
    const uint32_t latest = kFirstSample + channel * sizeof(uint16_t);
    uint16_t code = m_registers.read<uint16_t>(latest);
    if (isProtected(channel) && m_kernel.writable()) {
        const VRG_INFO& chosen = rangeOf(channel);
        const double value = valueInForce(channel, code);
        if (value < chosen.RangeLow || value > chosen.RangeHigh) {
            return replaceSample(channel, value > chosen.RangeHigh);
        }
        requestRange(channel);
        code = m_registers.read<uint16_t>(latest);
    }
    return {code, isProtected(channel) ? valueInForce(channel, code)
                                       : mapOf(readChannel(channel))(code & m_spec.codeMask)};
}

double Kx970Inputs::valueInForce(uint32_t channel, uint16_t code) const
{
    const VRG_INFO* known = rangeInForce(channel);
    const VRG_INFO& range = known ? *known : rangeOf(channel);
    return range.RangeLow +
           ldexp(code & m_spec.codeMask, -int(m_spec.codeBits)) * (range.RangeHigh - range.RangeLow);
}

// What a program has chosen to get for a channel with too much voltage.
Kx970Inputs::Sample Kx970Inputs::replaceSample(uint32_t channel, bool above) const
{
    constexpr uint16_t kHighest = 0xFFFF;
    const VRG_INFO& range = rangeOf(channel);
    const Sample high = {kHighest, range.RangeHigh};
    const Sample low = {0, range.RangeLow};
    switch (m_burnout.returnType(channel)) {
    case ParticularValue: {
        const double value = m_burnout.openValue(channel);
        const double part = (value - range.RangeLow) / (range.RangeHigh - range.RangeLow);
        return {uint16_t(std::max(0.0, std::min(1.0, part)) * kHighest), value};
    }
    case UpLimit:
        return high;
    case LowLimit:
        return low;
    case LastCorrectValue:
        return {m_lastCodes[channel], mapOf(readChannel(channel))(m_lastCodes[channel] & m_spec.codeMask)};
    default:
        return above ? high : low;
    }
}

// ---------------------------------------------------------------------------------------------
// Clocked acquisition

// Every scan starts with the first channel ...
ErrorCode Kx970Inputs::adjustScanStart(uint32_t& start) const
{
    const ErrorCode warning = AiModule::adjustScanStart(start);
    const bool fits = start == 0;
    start = 0;
    return warning == Success && !fits ? WarningPropValueConflict : warning;
}

// ... and has 1, 2 or 4 of them.
ErrorCode Kx970Inputs::adjustScanCount(uint32_t start, uint32_t& count) const
{
    const ErrorCode warning = AiModule::adjustScanCount(start, count);
    const bool fits = std::has_single_bit(count);
    count = std::bit_ceil(count);
    return warning == Success && !fits ? WarningPropValueConflict : warning;
}

Bounds Kx970Inputs::rateBounds(const ScanCounts& counts) const
{
    return {m_kernel.read<double>(kLowestRate), m_kernel.read<double>(kHighestRate) / counts.scanned};
}

double Kx970Inputs::setClock(double rate, const ScanCounts& counts, InputSettings& send) const
{
    const double fastest =
        m_kernel.read<double>(kHighestRate) / std::max(1u, m_kernel.read<uint32_t>(kConverters));
    const auto plan = SampleRatePlan::make(rate, counts.scanned, fastest);
    send.set(kDividerAt, plan.divider);
    send.set(kInterleavingAt, plan.mode);
    send.set(kConvertersUsedAt, plan.converters);
    return plan.rate;
}

ErrorCode Kx970Inputs::adjustBaseRate(double& rate) const
{
    return limitTo(rate, m_kernel.read<double>(kLowestBaseRate), m_kernel.read<double>(kHighestBaseRate));
}

// What the clocks make of the base rate that the program has chosen.
BaseClockPlan Kx970Inputs::basePlan() const
{
    double rate = m_buffered.settings().get<double>(kBaseRateAt);
    adjustBaseRate(rate);
    return BaseClockPlan::make(rate);
}

// Two triggers cannot have the same source.
ErrorCode Kx970Inputs::completeSettings(InputSettings& send) const
{
    for (uint32_t i = 0; i < std::size(kMarkTriggersAt); i++) {
        const auto marking = send.get<SignalDrop>(kMarkTriggersAt[i] + TriggerSourceAt);
        if (marking != SignalNone &&
            marking == send.get<SignalDrop>(kInputSettings.triggers[i] + TriggerSourceAt)) {
            return ErrorTrigSrcConflict;
        }
    }
    send.set(kBasePlanAt, basePlan());
    send.set(kMarkRoomAt, m_buffered.settingsInForce().get(kMarkRoomAt));
    return AiModule::completeSettings(send);
}

// A ring of the program's choice is one record.
ErrorCode Kx970Inputs::BfdAiPrepare(uint32_t& count, void*& buffer)
{
    const std::lock_guard hold(m_kernel);
    m_buffered.settings().set(kRecordSamplesAt, count);
    return AiModule::BfdAiPrepare(count, buffer);
}

// When memory is short, the records first become fewer, then shorter.
ErrorCode Kx970Inputs::chooseRing(const RingDemand& demand, uint32_t attempt, uint64_t& samples)
{
    const RingSizing& sizing = m_bufferedSpec.sizing;
    uint64_t sections = demand.sections != 0 ? demand.sections : sectionsOfASecond(demand, sizing);
    uint64_t records = sizing.repeats(demand, boundedProduct(sections, demand.section()));
    for (uint32_t i = 0; i < attempt && sections != 0; i++) {
        uint64_t& factor = records > 1 ? records : sections;
        factor = lowered(factor, sizing);
    }
    samples = boundedProduct(records * sections, demand.section());
    InputSettings& settings = m_buffered.settings();
    settings.set(kRecordSamplesAt,
                 uint32_t(sections * demand.channels * settings.get(kInputSettings.sectionLength)));
    return Success;
}

// This card counts its sections also with a trigger that stops it.
ErrorCode Kx970Inputs::beforeStart(RunMode& mode)
{
    if (ErrorCode result = m_clocks.serveAcquisition()) {
        return result;
    }
    if (ErrorCode result = checkInputs(0, m_buffered.settingsInForce().get(kInputSettings.scanCount))) {
        return result;
    }
    if (!leaveProtection()) {
        m_kernel.triggerEvent(EvtBufferedAiBurnOut);
        m_kernel.triggerEvent(EvtBufferedAiStopped);
        m_kernel.store<uint32_t>(kInputState.state, Stopped);
        mode = RunMode::None;
        return Success;
    }
    zelPlatform.pause(m_clocks.settlingTime());
    mode = m_buffered.settings().get(kInputSettings.sectionCount) != 0 ? RunMode::Finite : RunMode::Endless;
    return AiModule::beforeStart(mode);
}

// Every channel gets the range that the program has chosen. One that has still too much voltage keeps its
// widest range, also for the program, and false comes back.
bool Kx970Inputs::leaveProtection()
{
    bool allLeft = true;
    for (uint32_t channel = 0; channel < m_spec.channels; channel++) {
        if (!isProtected(channel)) {
            continue;
        }
        requestRange(channel);
        zelPlatform.pause(kProtectionTime);
        const bool tooHigh = (m_registers.read<uint32_t>(kTooHigh) >> channel & 1) != 0;
        if (!tooHigh && !isProtected(channel)) {
            continue;
        }
        allLeft = false;
        if (const VRG_INFO* range = rangeInForce(channel)) {
            buildMap(channel, *range);
        }
    }
    return allLeft;
}

// ---------------------------------------------------------------------------------------------
// Events and properties

ErrorCode Kx970Inputs::EventGetHandle(EventId id, HANDLE& handle)
{
    const ErrorCode result = m_events.handle(id, handle);
    return result == ErrorEventNotSpted ? AiModule::EventGetHandle(id, handle) : result;
}

ErrorCode Kx970Inputs::EventGetStatus(EventId id, EventStatus& status)
{
    const ErrorCode result = m_events.status(id, status);
    return result == ErrorEventNotSpted ? AiModule::EventGetStatus(id, status) : result;
}

ErrorCode Kx970Inputs::EventClearFlag(EventId id, EventStatus& status)
{
    const ErrorCode result = m_events.clear(id);
    return result == ErrorEventNotSpted ? AiModule::EventClearFlag(id, status) : result;
}

ErrorCode Kx970Inputs::property(const PropertyAccess& access)
{
    switch (access.id) {
    case CFG_FeatureConvertClockRateRange: {
        const Bounds rates = rateBounds({1, 1});
        return access.reads() ? access.answer(MathInterval{IntervalClosed, rates.low, rates.high})
                              : ErrorPropReadOnly;
    }
    case CFG_FeatureTimestampResolution:
        return access.reads() ? access.answer(1 / basePlan().rate) : ErrorPropReadOnly;
    case CFG_BaseClockRate:
        if (access.reads()) {
            return access.answer(double(basePlan().rate));
        }
        return m_buffered.numberProperty<double>(access, kBaseRateAt,
                                                 [this](double& rate) { return adjustBaseRate(rate); });
    default:
        return m_burnout.serves(access.id) ? m_burnout.property(access) : triggerProperty(access);
    }
}

// Triggers 0 and 1 have a filter; triggers 2 and 3 mark samples.
ErrorCode Kx970Inputs::triggerProperty(const PropertyAccess& access)
{
    constexpr FilterType kFilters[] = {FilterOff, FilterLowPass};
    constexpr TriggerAction kActions[] = {TriggerMarks};
    const auto choice = [&](uint32_t offset, const auto& choices) {
        return m_buffered.choiceProperty(access, offset, choices);
    };
    switch (access.id) {
    case CFG_TriggerFilterType:
        return choice(kInputSettings.triggers[0] + kTriggerFilterAt, kFilters);
    case CFG_Trigger1FilterType:
        return choice(kInputSettings.triggers[1] + kTriggerFilterAt, kFilters);
    case CFG_TriggerFilterCutoffFreq:
    case CFG_Trigger1FilterCutoffFreq:
        return filterFrequencyOfTriggers(access);
    case CFG_Trigger2Action:
        return choice(kMarkTriggersAt[0] + TriggerActionAt, kActions);
    case CFG_Trigger2Source:
        return choice(kMarkTriggersAt[0] + TriggerSourceAt, kTriggerSources);
    case CFG_Trigger2SourceEdge:
        return choice(kMarkTriggersAt[0] + TriggerEdgeAt, kTriggerEdges);
    case CFG_Trigger3Action:
        return choice(kMarkTriggersAt[1] + TriggerActionAt, kActions);
    case CFG_Trigger3Source:
        return choice(kMarkTriggersAt[1] + TriggerSourceAt, kTrigger1Sources);
    case CFG_Trigger3SourceEdge:
        return choice(kMarkTriggersAt[1] + TriggerEdgeAt, kTriggerEdges);
    default:
        return AiModule::property(access);
    }
}
