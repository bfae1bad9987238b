// The settings of analog inputs as programs read and write them.
#include <algorithm>

#include "drivers/common/analog/ai_module.h"
#include "linux/ioctls.h"

namespace {

constexpr ChannelSetting AiSpec::*kSettings[AiModule::SettingCount] = {
    &AiSpec::connection, &AiSpec::gain,      &AiSpec::coupling,
    &AiSpec::impedance,  &AiSpec::bandwidth, &AiSpec::iepe,
};

} // namespace

constexpr InputKind kAnalogInput = {
    .setSettings = IOCTL_FAI_SET_PARAM,
    .setBuffer = IOCTL_FAI_SET_BUFFER,
    .execute = IOCTL_FAI_EXEC,
    .dataReady = EvtBufferedAiDataReady,
    .clockSource = CFG_ConvertClockSource,
    .rate = CFG_ConvertClockRatePerChannel,
    .scanStart = CFG_ScanChannelStart,
    .scanCount = CFG_ScanChannelCount,
    .enabledChannels = CFG_ScanEnabledChannels,
    .sectionLength = CFG_RecordSectionLength,
    .sectionCount = CFG_RecordSectionCount,
    .cycles = CFG_RecordCycles,
    .triggers = {{CFG_TriggerSource, CFG_TriggerSourceEdge, CFG_TriggerDelayCount, CFG_TriggerAction},
                 {CFG_Trigger1Source, CFG_Trigger1SourceEdge, CFG_Trigger1DelayCount, CFG_Trigger1Action}},
};

// ---------------------------------------------------------------------------------------------
// Requests with channel settings

uint32_t AiModule::settingOf(Setting setting, uint32_t channel) const
{
    const uint32_t bytes = (m_spec.*kSettings[setting]).bytes;
    return bytes != 0 ? m_kernel.read<uint8_t>(bytes + channel) : 0;
}

AiModule::ChannelRequest AiModule::currentSettings() const
{
    ChannelRequest request = {.count = m_spec.channels};
    for (uint32_t channel = 0; channel < m_spec.channels; channel++) {
        for (uint32_t setting = 0; setting < SettingCount; setting++) {
            request.settings[channel][setting] = uint8_t(settingOf(Setting(setting), channel));
        }
    }
    return request;
}

ErrorCode AiModule::configure(const ChannelRequest& request)
{
    m_settingsSent++;
    return m_kernel.request(IOCTL_AI_SET_CH, &request) ? settingsTaken(request) : ErrorDeviceIoTimeOut;
}

ErrorCode AiModule::settingsTaken(const ChannelRequest&)
{
    rebuildMaps();
    return Success;
}

ErrorCode AiModule::resendSettings()
{
    ChannelRequest request = currentSettings();
    for (uint32_t setting = 0; setting < SettingCount; setting++) {
        request.changed |= uint32_t((m_spec.*kSettings[setting]).bytes != 0) << setting;
    }
    return configure(request);
}

// ---------------------------------------------------------------------------------------------
// Properties

ErrorCode AiModule::accessProperty(const PropertyAccess& access)
{
    if (!access.reads() && m_kernel.claim().barsUse()) {
        return ErrorFuncBusy;
    }
    return (access.flags & kBorrowRanges) != 0 ? keepGiven(m_maps, [&] { return property(access); })
                                               : property(access);
}

ErrorCode AiModule::property(const PropertyAccess& access)
{
    const auto& triggers = m_bufferedSpec.settings.triggers;
    switch (access.id) {
    case CFG_ChannelCount:
    case CFG_OrderOfChannels:
        return numberingProperty(access);
    case CFG_VrgTypeOfChannels:
        return access.reads() ? readRanges(access) : writeSetting(access, Gain);
    case CFG_ConnectionTypeOfChannels:
        return settingProperty(access, Connection);
    case CFG_CouplingTypeOfChannels:
        return settingProperty(access, Coupling);
    case CFG_ImpedanceTypeOfChannels:
        return settingProperty(access, Impedance);
    case CFG_IepeTypeOfChannels:
        return settingProperty(access, Iepe);
    case CFG_FilterTypeOfChannels:
        return m_spec.filters ? filterTypeProperty(access) : ErrorPropNotSpted;
    case CFG_FilterCutoffFreqOfChannels:
        return m_spec.filters ? filterFrequencyProperty(access) : ErrorPropNotSpted;
    case CFG_TriggerSourceLevel:
        return comparatorProperty(access, triggers[0], m_spec.triggerLevel);
    case CFG_Trigger1SourceLevel:
        return comparatorProperty(access, triggers[1], m_spec.triggerLevel);
    case CFG_TriggerHysteresisIndex:
        return comparatorProperty(access, triggers[0], m_spec.triggerHysteresis);
    case CFG_Trigger1HysteresisIndex:
        return comparatorProperty(access, triggers[1], m_spec.triggerHysteresis);
    default:
        return m_buffered.property(access);
    }
}

// Where programs can make differential pairs, these decide the count of channels and their logical numbers:
// both channels of a pair have one in common. What a program writes does not count.
ErrorCode AiModule::numberingProperty(const PropertyAccess& access) const
{
    if (m_spec.pairs == Pairs::None || m_spec.connection.internal) {
        return ErrorPropNotSpted;
    }
    if (!access.reads()) {
        return Success;
    }
    if (access.id == CFG_ChannelCount) {
        return access.answer(channelCount());
    }
    uint32_t order[kMaxChannels];
    uint32_t next = 0;
    for (uint32_t channel = 0; channel < m_spec.channels; channel++) {
        order[channel] = readChannel(channel) == channel ? next++ : next - 1;
    }
    return access.answer(order, m_spec.channels);
}

ErrorCode AiModule::readRanges(const PropertyAccess& access)
{
    int32_t ranges[kMaxChannels];
    for (uint32_t channel = 0; channel < m_spec.channels; channel++) {
        followRange(channel);
        const VRG_INFO* range = rangeInForce(channel);
        ranges[channel] = range ? int32_t(range->VrgType) : int32_t(V_OMIT);
    }
    return access.answer(ranges, m_spec.channels);
}

ErrorCode AiModule::settingProperty(const PropertyAccess& access, Setting setting)
{
    const ChannelSetting& described = m_spec.*kSettings[setting];
    if (described.bytes == 0 || described.internal) {
        return ErrorPropNotSpted;
    }
    if (!access.reads()) {
        return described.accepted == 0 ? ErrorPropReadOnly : writeSetting(access, setting);
    }
    uint32_t bytes[kMaxChannels];
    for (uint32_t channel = 0; channel < m_spec.channels; channel++) {
        bytes[channel] = settingOf(setting, channel);
    }
    return access.answer(bytes, m_spec.channels);
}

// Nothing is sent unless every value is accepted.
ErrorCode AiModule::writeSetting(const PropertyAccess& access, Setting setting)
{
    uint32_t written[kMaxChannels];
    if (ErrorCode result = access.take(written, m_spec.channels)) {
        return result;
    }
    const Pairs pairs = setting == Connection ? m_spec.pairs : Pairs::None;
    uint32_t bytes[kMaxChannels];
    bool pairsMatch = true;
    for (uint32_t channel = 0; channel < m_spec.channels; channel++) {
        pairsMatch = pairsMatch && written[channel] == written[channel & ~1u];
        if (pairs == Pairs::TestedOneByOne && !pairsMatch) {
            return ErrorPropValueConflict;
        }
        bytes[channel] = written[channel];
        if (!encode(setting, channel, bytes[channel])) {
            return ErrorPropValueNotSpted;
        }
    }
    if (pairs == Pairs::ValuesTestedFirst && !pairsMatch) {
        return ErrorPropValueConflict;
    }
    return sendSetting(access, setting, bytes);
}

ErrorCode AiModule::sendSetting(const PropertyAccess& access, Setting setting, const uint32_t* bytes)
{
    ChannelRequest request = currentSettings();
    for (uint32_t channel = 0; channel < m_spec.channels; channel++) {
        request.set(setting, channel, bytes[channel]);
    }
    completeRequest(request);
    return notify(access, configure(request));
}

// Turns a property's value into the byte that the card takes. What is in force may stay, also when nobody has
// ever set it.
bool AiModule::encode(Setting setting, uint32_t channel, uint32_t& value) const
{
    if (setting != Gain) {
        const uint32_t accepted = (m_spec.*kSettings[setting]).accepted;
        return value == settingOf(setting, channel) || (value < 32 && (accepted >> value & 1) != 0);
    }
    const VRG_INFO* range = VrgFindItemByVrgType(value, m_spec.ranges.data(), uint32_t(m_spec.ranges.size()));
    value = range ? range->Gain : 0;
    return range != nullptr;
}

// All filters are low-pass ones.
ErrorCode AiModule::filterTypeProperty(const PropertyAccess& access) const
{
    if (access.reads()) {
        return FillBuffer(uint32_t(FilterLowPass), m_spec.channels, access.buffer, access.size);
    }
    FilterType types[kMaxChannels];
    if (ErrorCode result = access.take(types, m_spec.channels)) {
        return result;
    }
    const auto isLowPass = [](FilterType type) { return type == FilterLowPass; };
    return std::all_of(types, types + m_spec.channels, isLowPass) ? Success : ErrorPropValueNotSpted;
}

// Any frequency that a program asks for selects one of the two filters.
ErrorCode AiModule::filterFrequencyProperty(const PropertyAccess& access)
{
    const Bounds& filters = *m_spec.filters;
    double inForce[kMaxChannels];
    for (uint32_t channel = 0; channel < m_spec.channels; channel++) {
        inForce[channel] = settingOf(Bandwidth, channel) != 0 ? filters.high : filters.low;
    }
    if (access.reads()) {
        return access.answer(inForce, m_spec.channels);
    }
    double frequencies[kMaxChannels];
    uint32_t selections[kMaxChannels];
    const auto select = [&](uint32_t channel, double& frequency) {
        selections[channel] = frequency > filters.low;
        return filters.limit(frequency);
    };
    const ErrorCode warning = access.takeList(frequencies, inForce, m_spec.channels, select);
    if (ZelFailed(warning)) {
        return warning;
    }
    const ErrorCode result = sendSetting(access, Bandwidth, selections);
    return result == Success ? warning : result;
}
