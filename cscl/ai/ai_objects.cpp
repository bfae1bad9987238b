#include "cscl/ai/ai_objects.h"

#include <algorithm>

ErrorCode AiChannelImpl::setValueRange(ValueRange range) const
{
    return setWithPartner(CFG_VrgTypeOfChannels, range, &AiChannelImpl::rangePartner);
}

ErrorCode AiChannelImpl::setSignalType(AiSignalType type) const
{
    return setWithPartner(CFG_ConnectionTypeOfChannels, type, &AiChannelImpl::signalPartner);
}

ErrorCode AiChannelImpl::setWithPartner(PropertyId id, int32_t value,
                                        uint32_t (AiChannelImpl::*partner)() const) const
{
    if (const ErrorCode refusal = owner->checkRules(WhenSelected | WhenNotRunning)) {
        return refusal;
    }
    const std::unique_lock lock = lockProperties(module());
    DaqProperty property(module(), id);
    const std::span<int32_t> values = property.elements<int32_t>();
    if (tag >= values.size()) {
        return property.missingElement();
    }
    const uint32_t other = (this->*partner)();
    bool isSet = true;
    for (uint32_t channel = 0; channel < values.size(); channel++) {
        if (channel == tag || channel == other || other == kAllChannels) {
            isSet = isSet && values[channel] == value;
            values[channel] = value;
        }
    }
    return isSet ? Success : property.write(module());
}

// Both channels of a differential pair have the same logical number.
uint32_t AiChannelImpl::rangePartner() const
{
    if (value<bool>(CFG_FeatureOverallVrgType)) {
        return kAllChannels;
    }
    if (element<int32_t>(CFG_ConnectionTypeOfChannels) == ConnectionSingleEnded) {
        return tag;
    }
    DaqProperty order(module(), CFG_OrderOfChannels);
    const std::span<int32_t> numbers = order.elements<int32_t>();
    for (uint32_t channel = 0; channel < numbers.size() && tag < numbers.size(); channel++) {
        if (channel != tag && numbers[channel] == numbers[tag]) {
            return channel;
        }
    }
    return tag;
}

// Channels come in pairs, unless the device has a connector for each that is never single-ended.
uint32_t AiChannelImpl::signalPartner() const
{
    constexpr uint32_t kDifferentialOrPseudo =
        1u << ConnectionDifferential | 1u << ConnectionPseudoDifferential;

    if (value<bool>(CFG_FeatureOverallConnection)) {
        return kAllChannels;
    }
    uint32_t offered = 0;
    DaqProperty types(module(), CFG_FeatureConnectionTypes);
    for (uint32_t type : types.elements<uint32_t>()) {
        offered |= 1u << type % 32;
    }
    return offered == kDifferentialOrPseudo ? tag : tag ^ 1;
}

ErrorCode AiChannelImpl::setSensorDescription(const wchar_t* text) const
{
    if (const ErrorCode refusal = owner->checkRules(WhenSelected | WhenNotRunning)) {
        return refusal;
    }
    return text ? writeTextEntry(module(), CFG_SensorDescriptionOfChannels, tag, text) : ErrorBufferIsNull;
}

int32_t AiFeaturesImpl::getChannelType() const
{
    DaqProperty property(module(), CFG_FeatureConnectionTypes);
    const std::span<int32_t> types = property.elements<int32_t>();
    if (std::ranges::find(types, ConnectionSingleEnded) == types.end()) {
        return ChannelsDifferential;
    }
    if (types.size() == 1) {
        return ChannelsSingleEnded;
    }
    return value<bool>(CFG_FeatureOverallConnection) ? ChannelsSwitchTogether : ChannelsSwitchInPairs;
}

bool AiFeaturesImpl::getThermoSupported() const
{
    DaqProperty ranges(module(), CFG_FeatureVrgTypes);
    return std::ranges::any_of(ranges.elements<int32_t>(), [](int32_t range) {
        return range >= Jtype_0To760C && range <= Ttype_Neg20To135C;
    });
}
