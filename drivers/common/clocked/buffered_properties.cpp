// The settings of clocked acquisition as programs read and write them. What a program writes is kept as it
// stands; what it reads back, and what goes to the hardware, is what the hardware makes of it.
#include <algorithm>
#include <bit>

#include "drivers/common/clocked/buffered_input.h"

namespace {

constexpr uint32_t kEdges[] = {RisingEdge, FallingEdge};
constexpr uint32_t kActions[] = {TriggerStarts, TriggerStops};
constexpr uint32_t kPlainActions[] = {TriggerMarks}; // of triggers 2 and 3
constexpr uint32_t kFilters[] = {FilterOff, FilterLowPass};
constexpr double kLongestDelay = 0xFFFFFF;

bool isReal(InputProperty property)
{
    return property == InputProperty::Rate || property == InputProperty::TriggerLevel ||
           property == InputProperty::TriggerHysteresis;
}

ErrorCode limit(double& value, double low, double high)
{
    const double written = value;
    value = std::max(low, std::min(high, value));
    return value == written ? Success : WarningPropValueOutOfRange;
}

} // namespace

ErrorCode BufferedInput::property(const PropertyAccess& access)
{
    const auto ids = m_spec.kind.properties;
    const auto id = std::ranges::find(ids, access.id, &InputPropertyId::id);
    if (id == ids.end() || offsetOf(*id) == kAbsent) {
        return ErrorPropNotSpted;
    }
    if (id->property == InputProperty::EnabledChannels) {
        return access.reads() ? readEnabledChannels(access) : writeEnabledChannels(access);
    }
    if (access.reads()) {
        const double value = readBack(*id);
        return isReal(id->property) ? access.answer(value) : access.answer(uint32_t(value));
    }
    return isReal(id->property) ? write<double>(access, *id) : write<uint32_t>(access, *id);
}

// The place of a property's value; `kAbsent` when this card does not have the property.
uint32_t BufferedInput::offsetOf(const InputPropertyId& id) const
{
    const InputSettingsLayout& at = m_spec.settings;
    const uint32_t trigger = id.trigger < 2 ? at.triggers[id.trigger] : at.plainTriggers[id.trigger - 2];
    const auto ofTrigger = [&](uint32_t field) {
        return trigger == kAbsent || field == kAbsent ? kAbsent : trigger + field;
    };
    switch (id.property) {
    case InputProperty::ClockSource:
        return at.clockSource;
    case InputProperty::Rate:
        return at.rate;
    case InputProperty::ScanStart:
        return at.scanStart;
    case InputProperty::ScanCount:
        return at.scanCount;
    case InputProperty::EnabledChannels:
        return at.enabledChannels;
    case InputProperty::SectionLength:
        return at.sectionLength;
    case InputProperty::SectionCount:
        return at.sectionCount;
    case InputProperty::Cycles:
        return m_spec.otherCycles == ErrorPropNotSpted ? kAbsent : at.cycles;
    case InputProperty::TriggerAction:
        return ofTrigger(at.trigger.action);
    case InputProperty::TriggerSource:
        return ofTrigger(at.trigger.source);
    case InputProperty::TriggerEdge:
        return ofTrigger(at.trigger.edge);
    case InputProperty::TriggerDelay:
        return ofTrigger(at.trigger.delayCount);
    case InputProperty::TriggerLevel:
        return ofTrigger(at.trigger.level);
    case InputProperty::TriggerHysteresis:
        if (const uint32_t flag = m_spec.triggers.hysteresisFlag; flag && !m_kernel.read<uint32_t>(flag)) {
            return kAbsent;
        }
        return ofTrigger(at.trigger.hysteresis);
    case InputProperty::TriggerFilter:
        return ofTrigger(at.trigger.filter);
    }
    return kAbsent;
}

// The only values that a property takes; none when it takes any.
std::span<const uint32_t> BufferedInput::choices(const InputPropertyId& id) const
{
    switch (id.property) {
    case InputProperty::ClockSource:
        return m_spec.clockSources;
    case InputProperty::TriggerAction:
        if (id.trigger >= 2) {
            return kPlainActions;
        }
        return kActions;
    case InputProperty::TriggerSource:
        return m_spec.triggers.sources[id.trigger];
    case InputProperty::TriggerEdge:
        return kEdges;
    case InputProperty::TriggerFilter:
        return kFilters;
    default:
        return {};
    }
}

// Makes of a value what the hardware makes of it, with a warning when that is something else.
ErrorCode BufferedInput::adjust(InputProperty property, double& value) const
{
    switch (property) {
    case InputProperty::Rate:
        return m_module.adjustRate(value, askedScanCount(), scanCount(), value, nullptr);
    case InputProperty::ScanStart: {
        const double written = value;
        const double inRange = uint32_t(value) % m_module.channels();
        value = m_spec.scansFromFirst ? 0 : inRange;
        return inRange != written ? WarningPropValueOutOfRange
               : value != written ? WarningPropValueConflict
                                  : Success;
    }
    case InputProperty::ScanCount: {
        const ErrorCode result = limit(value, 1, scanLimit());
        const uint32_t inRange = uint32_t(value);
        value = m_spec.scanCounts == ScanCounts::Any          ? inRange
                : m_spec.scanCounts == ScanCounts::LowerPower ? std::bit_floor(inRange)
                                                              : std::bit_ceil(inRange);
        return result == Success && value != inRange ? WarningPropValueConflict : result;
    }
    case InputProperty::TriggerDelay:
        if (m_spec.triggers.delay == DelayCount::Unlimited) {
            return Success;
        }
        if (value > INT32_MAX && m_spec.triggers.delay == DelayCount::Signed) {
            value = -1; // written as a signed number
        }
        return limit(value, 0, kLongestDelay);
    case InputProperty::TriggerLevel:
        return m_spec.triggers.levelLimit == 0
                   ? Success
                   : limit(value, -m_spec.triggers.levelLimit, m_spec.triggers.levelLimit);
    case InputProperty::TriggerHysteresis:
        return m_spec.triggers.hysteresisLimit == 0 ? Success
                                                    : limit(value, 0, m_spec.triggers.hysteresisLimit);
    default:
        return Success;
    }
}

double BufferedInput::effective(const InputPropertyId& id) const
{
    const uint32_t offset = offsetOf(id);
    double value = isReal(id.property) ? m_settings.get<double>(offset) : m_settings.get(offset);
    adjust(id.property, value);
    return value;
}

// What a program reads.
double BufferedInput::readBack(const InputPropertyId& id) const
{
    const InputTriggers& triggers = m_spec.triggers;
    const bool isLevel = id.property == InputProperty::TriggerLevel;
    const bool isHysteresis = id.property == InputProperty::TriggerHysteresis;
    if (isHysteresis && triggers.hysteresisInForce) {
        return settingsInForce().get<double>(offsetOf(id));
    }
    const double value = effective(id);
    if (triggers.quantized != QuantizedLevels::Read || !(isLevel || isHysteresis)) {
        return value;
    }
    const InputSettingsLayout& at = m_spec.settings;
    const TriggerScale scale =
        m_module.triggerScale(m_settings.get(at.triggers[id.trigger] + at.trigger.source));
    return isLevel ? scale.level(scale.levelCode(value)) : scale.hysteresis(scale.hysteresisCode(value));
}

InputSettings BufferedInput::effectiveSettings() const
{
    InputSettings settings = m_settings;
    for (const InputPropertyId& id : m_spec.kind.properties) {
        const uint32_t offset = offsetOf(id);
        if (offset == kAbsent) {
            continue;
        }
        if (isReal(id.property)) {
            settings.set(offset, effective(id));
        } else {
            settings.set(offset, uint32_t(effective(id)));
        }
    }
    return settings;
}

template <class Value>
ErrorCode BufferedInput::write(const PropertyAccess& access, const InputPropertyId& id)
{
    Value value;
    if (ErrorCode result = access.take(value)) {
        return result;
    }
    const auto accepted = choices(id);
    const bool isChannel = id.property == InputProperty::TriggerSource && id.trigger < 2 &&
                           m_spec.triggers.levelBits != 0 &&
                           uint32_t(value) - SignalAnalogInput0 < m_module.channels();
    if (!accepted.empty() && !isChannel && std::ranges::find(accepted, value) == accepted.end()) {
        return ErrorPropValueNotSpted;
    }
    if (id.property == InputProperty::Cycles && m_spec.otherCycles != Success) {
        return value == 1 ? Success : m_spec.otherCycles;
    }
    double adjusted = value;
    const ErrorCode warning = adjust(id.property, adjusted);
    m_settings.set(offsetOf(id), value);
    if (id.property == InputProperty::ScanStart || id.property == InputProperty::ScanCount) {
        const ChannelList row = m_module.channelsFrom(scanStart(), scanCount());
        if (m_spec.settings.enabledChannels != kAbsent) {
            m_settings.set(m_spec.settings.enabledChannels, maskOf(row));
        }
    }
    return apply(access, warning);
}

ErrorCode BufferedInput::apply(const PropertyAccess& access, ErrorCode answer)
{
    if (access.applies()) {
        if (ErrorCode problem = send(m_settings.get(m_spec.settings.sectionLength))) {
            return problem;
        }
    }
    return answer;
}

// A byte for each channel, not 0 when it is scanned.
ErrorCode BufferedInput::readEnabledChannels(const PropertyAccess& access) const
{
    uint8_t enabled[kMaxChannels];
    for (uint32_t channel = 0; channel < m_module.channels(); channel++) {
        enabled[channel] = m_settings.get(m_spec.settings.enabledChannels) >> channel & 1;
    }
    return access.answer(enabled, m_module.channels());
}

ErrorCode BufferedInput::writeEnabledChannels(const PropertyAccess& access)
{
    uint8_t enabled[kMaxChannels];
    if (ErrorCode result = access.take(enabled, m_module.channels())) {
        return result;
    }
    uint32_t mask = 0;
    for (uint32_t channel = 0; channel < m_module.channels(); channel++) {
        mask |= uint32_t(enabled[channel] != 0) << channel;
    }
    if (mask == 0 && m_spec.alwaysScans) {
        mask = 1;
    }
    m_settings.set(m_spec.settings.enabledChannels, mask);
    if (mask != 0) {
        m_settings.set(m_spec.settings.scanStart, uint32_t(std::countr_zero(mask)));
        m_settings.set(m_spec.settings.scanCount, enabledChannels().count);
    }
    return apply(access, Success);
}
