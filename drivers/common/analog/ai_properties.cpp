// The settings of analog inputs as programs read and write them.
#include <string.h>

#include <algorithm>

#include "drivers/common/analog/ai_module.h"
#include "linux/ioctls.h"
#include "user/platform.h"

namespace {

constexpr ChannelSetting AiSpec::*kSettings[AiModule::SettingCount] = {
    &AiSpec::connection, &AiSpec::gain,      &AiSpec::coupling,
    &AiSpec::impedance,  &AiSpec::bandwidth, &AiSpec::iepe,
};

} // namespace

void AiModule::restore()
{
    ChannelRequest request = currentSettings();
    for (uint32_t setting = 0; setting < SettingCount; setting++) {
        request.changed |= uint32_t((m_spec.*kSettings[setting]).bytes != 0) << setting;
    }
    configure(request);
}

AiModule::ChannelRequest AiModule::currentSettings() const
{
    ChannelRequest request = {.count = m_spec.channels};
    for (uint32_t setting = 0; setting < SettingCount; setting++) {
        const uint32_t bytes = (m_spec.*kSettings[setting]).bytes;
        for (uint32_t channel = 0; channel < m_spec.channels && bytes != 0; channel++) {
            request.settings[channel][setting] = m_kernel.read<uint8_t>(bytes + channel);
        }
    }
    return request;
}

ErrorCode AiModule::configure(const ChannelRequest& request)
{
    return m_kernel.request(IOCTL_AI_SET_CH, &request) ? settingsTaken(request) : ErrorDeviceIoTimeOut;
}

ErrorCode AiModule::settingsTaken(const ChannelRequest&)
{
    rebuildMaps();
    return Success;
}

ErrorCode AiModule::PropAccess(PropertyId id, uint32_t& size, void* buffer, uint32_t flags)
{
    const std::lock_guard hold(m_kernel);
    const PropertyAccess access = {id, size, buffer, flags};
    ErrorCode result = ownProperty(access);
    if (result == ErrorPropNotSpted) {
        result = m_buffered.property(access);
        if (id == CFG_ConvertClockSource && m_spec.autoConvert.clockSource != 0 && !access.reads()) {
            m_kernel.store(m_spec.autoConvert.clockSource,
                           m_buffered.settings().get(m_bufferedSpec.settings.clockSource));
        }
    }
    if (result == ErrorPropNotSpted) {
        result = channelProperty(access);
    }
    if (result == ErrorPropNotSpted && access.reads()) {
        result = PropReadValueDB(m_kernel.productId(), DaqAi, uint32_t(id), &size, buffer);
    }
    return result;
}

ErrorCode AiModule::notify(const PropertyAccess& access, ErrorCode result)
{
    if (!ZelFailed(result) && access.notifies()) {
        m_kernel.triggerEvent();
    }
    return result;
}

ErrorCode AiModule::channelProperty(const PropertyAccess& access)
{
    switch (access.id) {
    case CFG_ChannelCount:
    case CFG_OrderOfChannels:
        if (m_spec.countWritten == ErrorPropNotSpted || !access.reads()) {
            return m_spec.countWritten;
        }
        return access.id == CFG_ChannelCount ? access.answer(channelCount()) : readOrder(access);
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
        return m_spec.filters.low == 0 ? ErrorPropNotSpted : filterTypeProperty(access);
    case CFG_FilterCutoffFreqOfChannels:
        return m_spec.filters.low == 0 ? ErrorPropNotSpted : filterFrequencyProperty(access);
    case CFG_BurnDetectedReturnTypeOfChannels:
        return burnoutProperty<uint32_t>(access, m_spec.burnout.returnTypes);
    case CFG_BurnoutReturnValueOfChannels:
        return burnoutProperty<double>(access, m_spec.burnout.openValues);
    case CFG_BurnShortReturnValueOfChannels:
        return burnoutProperty<double>(access, m_spec.burnout.shortedValues);
    case CFG_SaiAutoConvertClockRate:
        return m_spec.autoConvert.rate == 0 ? ErrorPropNotSpted : autoConvertRate(access);
    case CFG_SaiAutoConvertChannelStart:
        return autoConvertProperty(access, m_spec.autoConvert.start,
                                   [this](uint32_t start) { return start % m_spec.channels; });
    case CFG_SaiAutoConvertChannelCount:
        return autoConvertProperty(access, m_spec.autoConvert.count,
                                   [this](uint32_t count) { return autoConvertCount(count); });
    default:
        return ErrorPropNotSpted;
    }
}

// The logical number of each channel: both channels of a differential pair have one in common.
ErrorCode AiModule::readOrder(const PropertyAccess& access) const
{
    uint32_t order[kMaxChannels];
    uint32_t next = 0;
    for (uint32_t channel = 0; channel < m_spec.channels; channel++) {
        order[channel] = readChannel(channel) == channel ? next++ : next - 1;
    }
    return access.answer(order, m_spec.channels);
}

// Where someone else has changed a range, the channel's map is built anew.
ErrorCode AiModule::readRanges(const PropertyAccess& access)
{
    int32_t ranges[kMaxChannels];
    for (uint32_t channel = 0; channel < m_spec.channels; channel++) {
        const VRG_INFO* range = rangeInForce(channel);
        if (range && range != &rangeOf(m_maps[channel])) {
            buildMap(channel, *range);
        }
        ranges[channel] = range ? int32_t(range->VrgType) : int32_t(V_OMIT);
    }
    return access.answer(ranges, m_spec.channels);
}

ErrorCode AiModule::settingProperty(const PropertyAccess& access, uint32_t index)
{
    const ChannelSetting& setting = m_spec.*kSettings[index];
    if (setting.bytes == 0 || setting.internal) {
        return ErrorPropNotSpted;
    }
    if (!access.reads()) {
        return setting.accepted == 0 ? ErrorPropReadOnly : writeSetting(access, index);
    }
    uint32_t bytes[kMaxChannels];
    for (uint32_t channel = 0; channel < m_spec.channels; channel++) {
        bytes[channel] = m_kernel.read<uint8_t>(setting.bytes + channel);
    }
    return access.answer(bytes, m_spec.channels);
}

// Kept as a program writes it, and read back within its limits.
template <class Limit>
ErrorCode AiModule::autoConvertProperty(const PropertyAccess& access, uint32_t offset, Limit limit)
{
    if (offset == 0) {
        return ErrorPropNotSpted;
    }
    if (access.reads()) {
        return access.answer(limit(m_kernel.read<uint32_t>(offset)));
    }
    uint32_t value;
    if (ErrorCode result = access.take(value)) {
        return result;
    }
    m_kernel.store(offset, value);
    if (const AutoConvertLayout& layout = m_spec.autoConvert; layout.mask != 0) {
        const uint32_t count = autoConvertCount(m_kernel.read<uint32_t>(layout.count));
        m_kernel.store(layout.mask, ((1u << count) - 1) << autoConvertStart());
    }
    autoConvertChanged();
    return notify(access, limit(value) == value ? Success : WarningPropValueOutOfRange);
}

ErrorCode AiModule::autoConvertRate(const PropertyAccess& access)
{
    if (access.reads()) {
        return access.answer(limitRate(m_kernel.read<double>(m_spec.autoConvert.rate)));
    }
    double rate;
    if (ErrorCode result = access.take(rate)) {
        return result;
    }
    m_kernel.store(m_spec.autoConvert.rate, rate);
    m_kernel.store(m_spec.autoConvert.divider, dividerOf(rate));
    return limitRate(rate) == rate ? Success : WarningPropValueOutOfRange;
}

uint32_t AiModule::autoConvertStart() const
{
    return m_kernel.read<uint32_t>(m_spec.autoConvert.start) % m_spec.channels;
}

uint32_t AiModule::autoConvertCount(uint32_t count) const
{
    const uint32_t left = m_spec.channels - (m_spec.autoConvert.mask != 0 ? autoConvertStart() : 0);
    return std::max(1u, std::min({left, channelCount(), count}));
}

// Nothing is sent unless every value is accepted.
ErrorCode AiModule::writeSetting(const PropertyAccess& access, uint32_t index)
{
    uint32_t written[kMaxChannels];
    if (ErrorCode result = access.take(written, m_spec.channels)) {
        return result;
    }
    uint32_t bytes[kMaxChannels];
    const bool pairs = index == Connection && m_spec.paired && m_spec.pairTest != PairTest::None;
    const auto differs = [&](uint32_t channel) { return written[channel] != written[channel & ~1u]; };
    for (uint32_t channel = 0; channel < m_spec.channels; channel++) {
        if (pairs && m_spec.pairTest == PairTest::PairByPair && differs(channel)) {
            return ErrorPropValueConflict;
        }
        bytes[channel] = written[channel];
        if (!encode(index, bytes[channel])) {
            return ErrorPropValueNotSpted;
        }
    }
    for (uint32_t channel = 0; pairs && channel < m_spec.channels; channel++) {
        if (differs(channel)) {
            return ErrorPropValueConflict;
        }
    }
    return index == Gain && m_spec.rangeTypes != 0 ? sendRanges(access, written, bytes)
                                                   : sendSetting(access, index, bytes);
}

// The maps are built anew with the ranges that stand in the block by then.
ErrorCode AiModule::sendRanges(const PropertyAccess& access, const uint32_t* types, const uint32_t* gains)
{
    uint32_t before[kMaxChannels];
    const uint32_t size = m_spec.channels * uint32_t(sizeof *types);
    memcpy(before, m_kernel.block() + m_spec.rangeTypes, size);
    m_kernel.store(m_spec.rangeTypes, types, size);
    const ErrorCode result = sendSetting(access, Gain, gains);
    if (ZelFailed(result)) {
        m_kernel.store(m_spec.rangeTypes, before, size);
    }
    return result;
}

ErrorCode AiModule::sendSetting(const PropertyAccess& access, uint32_t index, const uint32_t* bytes)
{
    ChannelRequest request = currentSettings();
    for (uint32_t channel = 0; channel < m_spec.channels; channel++) {
        request.set(Setting(index), channel, bytes[channel]);
    }
    completeRequest(request);
    const ErrorCode result = notify(access, configure(request));
    const bool anySet = std::any_of(bytes, bytes + m_spec.channels, [](uint32_t byte) { return byte != 0; });
    if (result == Success && anySet) {
        zelPlatform.pause((m_spec.*kSettings[index]).settlingTime);
    }
    return result;
}

// Turns a property's value into the byte that the card takes.
bool AiModule::encode(uint32_t index, uint32_t& value) const
{
    if (index != Gain) {
        return value < 32 && ((m_spec.*kSettings[index]).accepted >> value & 1) != 0;
    }
    const VRG_INFO* range = VrgFindItemByVrgType(value, m_spec.ranges.data(), uint32_t(m_spec.ranges.size()));
    value = range ? range->Gain : 0;
    return range != nullptr;
}

// All filters are low-pass ones.
ErrorCode AiModule::filterTypeProperty(const PropertyAccess& access) const
{
    if (access.reads()) {
        return FillBuffer(FilterLowPass, m_spec.channels, access.buffer, access.size);
    }
    uint32_t types[kMaxChannels];
    if (ErrorCode result = access.take(types, m_spec.channels)) {
        return result;
    }
    const auto isLowPass = [](uint32_t type) { return type == FilterLowPass; };
    return std::all_of(types, types + m_spec.channels, isLowPass) ? Success : ErrorPropValueNotSpted;
}

ErrorCode AiModule::filterFrequencyProperty(const PropertyAccess& access)
{
    const FilterFrequencies& filters = m_spec.filters;
    double frequencies[kMaxChannels];
    if (access.reads()) {
        for (uint32_t channel = 0; channel < m_spec.channels; channel++) {
            const bool high = m_kernel.read<uint8_t>(m_spec.bandwidth.bytes + channel) != 0;
            frequencies[channel] = high ? filters.high : filters.low;
        }
        return access.answer(frequencies, m_spec.channels);
    }
    if (ErrorCode result = access.take(frequencies, m_spec.channels)) {
        return result;
    }
    uint32_t selections[kMaxChannels];
    ErrorCode warning = Success;
    for (uint32_t channel = 0; channel < m_spec.channels; channel++) {
        selections[channel] = frequencies[channel] > filters.low;
        if (frequencies[channel] < filters.low || frequencies[channel] > filters.high) {
            warning = WarningPropValueOutOfRange;
        }
    }
    const ErrorCode result = sendSetting(access, Bandwidth, selections);
    return result == Success ? warning : result;
}

template <class Value>
ErrorCode AiModule::burnoutProperty(const PropertyAccess& access, uint32_t offset)
{
    if (offset == 0) {
        return ErrorPropNotSpted;
    }
    Value values[kMaxChannels];
    const uint32_t size = m_spec.channels * uint32_t(sizeof(Value));
    if (access.reads()) {
        memcpy(values, m_kernel.block() + offset, size);
        return access.answer(values, m_spec.channels);
    }
    if (ErrorCode result = access.take(values, m_spec.channels)) {
        return result;
    }
    const auto isType = [](Value value) { return value <= Value(LastCorrectValue); };
    if (offset == m_spec.burnout.returnTypes && !std::all_of(values, values + m_spec.channels, isType)) {
        return ErrorPropValueNotSpted;
    }
    m_kernel.store(offset, values, size);
    return Success;
}
