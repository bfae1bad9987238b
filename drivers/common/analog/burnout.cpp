#include "drivers/common/analog/burnout.h"

#include <algorithm>

uint32_t Burnout::fieldOf(PropertyId id) const
{
    switch (id) {
    case CFG_BurnDetectedReturnTypeOfChannels:
        return m_layout.returnTypes;
    case CFG_BurnoutReturnValueOfChannels:
        return m_layout.openValues;
    case CFG_BurnShortReturnValueOfChannels:
        return m_layout.shortedValues;
    default:
        return 0;
    }
}

ErrorCode Burnout::property(const PropertyAccess& access)
{
    const uint32_t field = fieldOf(access.id);
    return field == m_layout.returnTypes ? valuesProperty<uint32_t>(access, field)
                                         : valuesProperty<double>(access, field);
}

template <class Value>
ErrorCode Burnout::valuesProperty(const PropertyAccess& access, uint32_t offset)
{
    Value values[kMaxChannels];
    const uint32_t channels = m_inputs.channels();
    const uint32_t size = channels * uint32_t(sizeof(Value));
    if (access.reads()) {
        memcpy(values, m_kernel.block() + offset, size);
        return access.answer(values, channels);
    }
    if (ErrorCode result = access.take(values, channels)) {
        return result;
    }
    const auto isType = [](Value value) { return value <= Value(LastCorrectValue); };
    if (offset == m_layout.returnTypes && !std::all_of(values, values + channels, isType)) {
        return ErrorPropValueNotSpted;
    }
    m_kernel.store(offset, values, size);
    return Success;
}

BurnoutRetType Burnout::returnType(uint32_t channel) const
{
    return m_kernel.read<BurnoutRetType>(m_layout.returnTypes + channel * sizeof(uint32_t));
}

double Burnout::valueOf(uint32_t field, uint32_t channel) const
{
    return m_kernel.read<double>(field + channel * sizeof(double));
}

void Burnout::replaceBroken(const BrokenSensors& broken, uint32_t start, std::span<double> values)
{
    for (uint32_t i = 0; i < values.size(); i++) {
        const uint32_t channel = (start + i) % m_inputs.channels();
        const bool watched =
            m_inputs.spec().iepe.bytes == 0 || m_inputs.settingOf(AiModule::Iepe, channel) != IepeOff;
        if (watched && ((broken.shorted | broken.open) >> channel & 1) != 0) {
            values[i] = replacement(channel, (broken.shorted >> channel & 1) != 0, values[i]);
        } else {
            m_kernel.store(m_layout.lastValues + channel * sizeof(double), values[i]);
        }
    }
}

double Burnout::replacement(uint32_t channel, bool shorted, double measured) const
{
    switch (returnType(channel)) {
    case ParticularValue:
        return valueOf(shorted ? m_layout.shortedValues : m_layout.openValues, channel);
    case UpLimit:
        return m_inputs.rangeOf(channel).RangeHigh;
    case LowLimit:
        return m_inputs.rangeOf(channel).RangeLow;
    case LastCorrectValue:
        return valueOf(m_layout.lastValues, channel);
    default:
        return measured;
    }
}
