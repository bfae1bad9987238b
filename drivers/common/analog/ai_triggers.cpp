// The levels of analog triggers and their hysteresis: what programs write, and the comparators' codes for it.
#include <math.h>

#include "drivers/common/analog/ai_module.h"
#include "drivers/common/analog/current_inputs.h"

namespace {

ErrorCode limit(double& value, const ComparatorSetting& setting)
{
    double limited = value;
    const ErrorCode warning = setting.bounds ? setting.bounds->limit(limited) : Success;
    value = setting.boundsOnlyWarn ? value : limited;
    return warning;
}

void encodeSetting(InputSettings& send, uint32_t trigger, const ComparatorSetting& setting,
                   const CodeScale& scale)
{
    if (setting.value == 0) {
        return;
    }
    double value = send.get<double>(trigger + setting.value);
    limit(value, setting);
    send.set(trigger + setting.value, value);
    if (setting.code != 0) {
        send.set(trigger + setting.code, scale.codeOf(value));
    }
}

uint32_t channelOf(SignalDrop source)
{
    return uint32_t(source) - SignalAnalogInput0;
}

} // namespace

bool AiModule::isTriggerSource(SignalDrop source) const
{
    return m_spec.triggerLevel.bits != 0 && channelOf(source) < m_spec.channels;
}

std::optional<uint32_t> AiModule::comparedChannel(SignalDrop source) const
{
    if (isTriggerSource(source)) {
        return channelOf(source);
    }
    const ComparatorSetting& level = m_spec.triggerLevel;
    return level.bits != 0 && level.scale.codesPerUnit == 0 ? std::optional(0u) : std::nullopt;
}

// The codes of a channel's converter, cut to as many bits as the comparators take.
CodeScale AiModule::levelScale(SignalDrop source) const
{
    const ComparatorSetting& level = m_spec.triggerLevel;
    const std::optional<uint32_t> channel = comparedChannel(source);
    if (!channel) {
        return level.scale;
    }
    const ScaleMap::Line line = m_maps[*channel].hardwareLine();
    const double codesPerUnit = ldexp(1 / line.slope, int(level.bits) - int(m_spec.codeBits));
    return {0.5 - line.offset * codesPerUnit, codesPerUnit, (1u << level.bits) - 1};
}

CodeScale AiModule::hysteresisScale(SignalDrop source) const
{
    const ComparatorSetting& hysteresis = m_spec.triggerHysteresis;
    const std::optional<uint32_t> channel = comparedChannel(source);
    if (!channel || hysteresis.bits == 0) {
        return hysteresis.scale;
    }
    const VRG_INFO& range = rangeOf(*channel);
    const double span = (range.RangeHigh - range.RangeLow) * unitsPerVolt(range);
    return {0.5, span * levelScale(source).codesPerUnit, (1u << hysteresis.bits) - 1};
}

// At a level beyond the range of its channel, no trigger ever comes.
ErrorCode AiModule::checkLevel(SignalDrop source, double level) const
{
    const std::optional<uint32_t> channel = comparedChannel(source);
    if (!channel) {
        return Success;
    }
    const VRG_INFO& range = rangeOf(*channel);
    const double units = unitsPerVolt(range);
    return Bounds{range.RangeLow * units, range.RangeHigh * units}.limit(level);
}

ErrorCode AiModule::completeSettings(InputSettings& send) const
{
    m_buffered.completeMask(send);
    for (uint32_t trigger : m_bufferedSpec.settings.triggers) {
        if (trigger != 0) {
            const auto source = send.get<SignalDrop>(trigger + TriggerSourceAt);
            encodeSetting(send, trigger, m_spec.triggerLevel, levelScale(source));
            encodeSetting(send, trigger, m_spec.triggerHysteresis, hysteresisScale(source));
        }
    }
    return Success;
}

// The range of a compared channel may have changed since the preparation.
bool AiModule::hasOldLevels() const
{
    const InputSettings inForce = m_buffered.settingsInForce();
    InputSettings wanted = inForce;
    return m_spec.triggerLevel.bits != 0 && completeSettings(wanted) == Success && wanted != inForce;
}

// `trigger` is where its settings start.
ErrorCode AiModule::comparatorProperty(const PropertyAccess& access, uint32_t trigger,
                                       const ComparatorSetting& setting)
{
    if (trigger == 0 || setting.value == 0) {
        return ErrorPropNotSpted;
    }
    const uint32_t offset = trigger + setting.value;
    if (access.reads() && setting.readBack == ReadBack::InForce) {
        return access.answer(m_buffered.settingsInForce().get<double>(offset));
    }
    const auto source = m_buffered.settings().get<SignalDrop>(trigger + TriggerSourceAt);
    const bool isLevel = &setting == &m_spec.triggerLevel;
    return m_buffered.numberProperty<double>(access, offset, [&](double& value) {
        const ErrorCode ofChannel = isLevel ? checkLevel(source, value) : Success;
        const ErrorCode warning = limit(value, setting);
        if (setting.readBack == ReadBack::AsCoded) {
            value = isLevel ? levelScale(source).quantized(value)
                            : std::max(0.0, hysteresisScale(source).quantized(value));
        }
        return ofChannel != Success ? ofChannel : warning;
    });
}
