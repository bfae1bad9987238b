#include "drivers/zelkx970/analog_input.h"

#include <math.h>

#include <algorithm>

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

// Fields of the settings for clocked acquisition
constexpr uint32_t kDivider = 0x14;
constexpr uint32_t kBasePlan = 0x18;
constexpr uint32_t kBaseRate = 0x1C; // of the plan; a program's own until they are sent
constexpr uint32_t kInterleaving = 0xD4;
constexpr uint32_t kConvertersUsed = 0xD6;

constexpr uint32_t kFirstSample = 0x110; // registers: the latest sample of each channel
constexpr uint32_t kTooHigh = 0x138;     // a bit for each channel that has still too much voltage

constexpr double kTriggerFilter = 50e3;      // Hz
constexpr uint32_t kProtectionTime = 10'000; // microseconds until the card has looked at a channel

constexpr EventRow kEventRows[] = {
    {EvtBufferedAiCacheOverflow, 2},
    {EvtBufferedAiBurnOut, 3, 4}, // and three overruns: time stamps, their cache, marks
};
constexpr EventSpec kEvents = {0x2C0304, kEventRows};

} // namespace

Kx970Inputs::Kx970Inputs(DeviceModule& device, const AiSpec& spec, const BufferedInputSpec& bufferedSpec)
    : AiModule(device, spec, bufferedSpec)
    , m_clocks(device)
    , m_events(m_kernel, kEvents)
{
    m_spec.codeBits = m_kernel.read<uint32_t>(kCodeBits);
    m_spec.codeMask = m_kernel.read<uint16_t>(kCodeMask);
}

ErrorCode Kx970Inputs::reload()
{
    AiModule::reload();
    for (uint32_t channel = 0; channel < m_spec.channels; channel++) {
        m_coupling[channel] = m_kernel.read<uint8_t>(m_spec.coupling.bytes + channel);
        m_impedance[channel] = m_kernel.read<uint8_t>(m_spec.impedance.bytes + channel);
    }
    if (m_kernel.writable()) {
        m_clocks.serveAcquisition(); // when this fails, the first use tries again and tells
    }
    return Success;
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
    return m_kernel.read<uint8_t>(m_spec.gain.bytes + channel) != mapOf(channel).gain();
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

ErrorCode Kx970Inputs::ReadSamples(uint32_t start, uint32_t count, void* raw, double* scaled)
{
    if (!raw && !scaled) {
        return ErrorBufferIsNull;
    }
    const std::lock_guard hold(m_kernel);
    if (m_buffered.state() == Running) {
        return ErrorFuncBusy;
    }
    if (m_kernel.writable()) {
        if (ErrorCode result = m_clocks.serveReads()) {
            return result;
        }
    }
    const bool cut = start >= m_spec.channels || count > channelCount();
    count = std::min(count, channelCount());
    if (ErrorCode result = checkInputs(start, count)) {
        return result;
    }
    for (uint32_t i = 0; i < count; i++) {
        const uint32_t channel = (start + i) % m_spec.channels;
        const Sample sample = takeSample(channel);
        m_lastCodes[channel] = sample.code;
        if (raw) {
            static_cast<uint16_t*>(raw)[i] = sample.code;
        }
        if (scaled) {
            scaled[i] = sample.value;
        }
    }
    return cut ? WarningParamOutOfRange : Success;
}

// Whoever has opened the device with `ModeRead` takes the channels as they are.
Kx970Inputs::Sample Kx970Inputs::takeSample(uint32_t channel)
{
    const uint32_t latest = kFirstSample + channel * sizeof(uint16_t);
    uint16_t code = m_registers.read<uint16_t>(latest);
    if (isProtected(channel) && m_kernel.writable()) {
        const VRG_INFO& chosen = rangeOf(mapOf(channel));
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
    const VRG_INFO& range = known ? *known : rangeOf(mapOf(channel));
    return range.RangeLow +
           ldexp(code & m_spec.codeMask, -int(m_spec.codeBits)) * (range.RangeHigh - range.RangeLow);
}

// What a program has chosen to get for a channel with too much voltage.
Kx970Inputs::Sample Kx970Inputs::replaceSample(uint32_t channel, bool above) const
{
    constexpr uint16_t kHighest = 0xFFFF;
    const VRG_INFO& range = rangeOf(mapOf(channel));
    const Sample high = {kHighest, range.RangeHigh};
    const Sample low = {0, range.RangeLow};
    switch (m_kernel.read<uint32_t>(m_spec.burnout.returnTypes + channel * sizeof(uint32_t))) {
    case ParticularValue: {
        const double value = m_kernel.read<double>(m_spec.burnout.openValues + channel * sizeof(double));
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

ErrorCode Kx970Inputs::adjustRate(double asked, uint32_t, uint32_t scanned, double& rate,
                                  InputSettings* send) const
{
    const double highest = m_kernel.read<double>(kHighestRate);
    const double limited = std::max(m_kernel.read<double>(kLowestRate), std::min(highest / scanned, asked));
    const auto plan =
        SampleRatePlan::make(limited, scanned, highest / std::max(1u, m_kernel.read<uint32_t>(kConverters)));
    const ErrorCode result = limited == asked ? Success : WarningPropValueOutOfRange;
    rate = plan.rate;
    if (send) {
        send->set(kDivider, plan.divider);
        send->set(kInterleaving, plan.mode);
        send->set(kConvertersUsed, plan.converters);
    }
    return result;
}

double Kx970Inputs::limitBaseRate(double rate) const
{
    return std::max(m_kernel.read<double>(kLowestBaseRate),
                    std::min(m_kernel.read<double>(kHighestBaseRate), rate));
}

// Two triggers cannot have the same source.
ErrorCode Kx970Inputs::completeSettings(InputSettings& send) const
{
    const InputSettingsLayout& at = m_bufferedSpec.settings;
    for (uint32_t i = 0; i < 2; i++) {
        const uint32_t plainSource = send.get(at.plainTriggers[i] + at.trigger.source);
        if (plainSource != SignalNone && plainSource == send.get(at.triggers[i] + at.trigger.source)) {
            return ErrorTrigSrcConflict;
        }
    }
    send.set(kBasePlan, BaseClockPlan::make(limitBaseRate(send.get<double>(kBaseRate))));
    return Success;
}

ErrorCode Kx970Inputs::BfdAiStart()
{
    const std::lock_guard hold(m_kernel);
    const ControlState state = m_buffered.state();
    if (m_kernel.writable() && (state == Prepared || state == Stopped)) {
        if (ErrorCode result = prepareClock()) {
            return result;
        }
        if (ErrorCode result =
                checkInputs(0, m_buffered.settingsInForce().get(m_bufferedSpec.settings.scanCount))) {
            return result;
        }
        if (!leaveProtection()) {
            m_kernel.triggerEvent(EvtBufferedAiBurnOut);
            m_kernel.triggerEvent(EvtBufferedAiStopped);
            m_kernel.store<uint32_t>(m_bufferedSpec.state.state, Stopped);
            return Success;
        }
        zelPlatform.pause(m_clocks.settlingTime());
    }
    return m_buffered.start();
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

ErrorCode Kx970Inputs::ownProperty(const PropertyAccess& access)
{
    switch (access.id) {
    case CFG_FeatureConvertClockRateRange: {
        const MathInterval range = {IntervalClosed, m_kernel.read<double>(kLowestRate),
                                    m_kernel.read<double>(kHighestRate)};
        return access.reads() ? access.answer(range) : ErrorPropReadOnly;
    }
    case CFG_FeatureTimestampResolution:
        return access.reads() ? access.answer(1 / baseRate()) : ErrorPropReadOnly;
    case CFG_BaseClockRate: {
        if (access.reads()) {
            return access.answer(baseRate());
        }
        double rate;
        if (ErrorCode result = access.take(rate)) {
            return result;
        }
        return m_buffered.store(access, kBaseRate, rate,
                                limitBaseRate(rate) == rate ? Success : WarningPropValueOutOfRange);
    }
    case CFG_TriggerFilterCutoffFreq:
    case CFG_Trigger1FilterCutoffFreq: {
        if (access.reads()) {
            return access.answer(kTriggerFilter);
        }
        double frequency;
        if (ErrorCode result = access.take(frequency)) {
            return result;
        }
        return frequency == kTriggerFilter ? Success : WarningPropValueOutOfRange;
    }
    default:
        return ErrorPropNotSpted;
    }
}

// What the clocks make of the base rate that the program has chosen.
double Kx970Inputs::baseRate() const
{
    return BaseClockPlan::make(limitBaseRate(m_buffered.settings().get<double>(kBaseRate))).rate;
}
