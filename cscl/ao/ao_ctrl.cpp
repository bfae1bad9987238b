#include "cscl/ao/ao_ctrl.h"

double AoChannelImpl::getExternalReference(PropertyId id) const
{
    DaqProperty property(module(), id);
    const std::span<double> values = property.elements<double>();
    if (property.result() != Success || values.empty()) {
        return 0;
    }
    return values[tag < values.size() ? tag : 0];
}

ErrorCode AoChannelImpl::setExternalReference(PropertyId id, double value) const
{
    const std::unique_lock lock = lockProperties(module());
    DaqProperty property(module(), id);
    const std::span<double> values = property.elements<double>();
    if (property.result() != Success) {
        return property.result();
    }
    if (values.empty()) {
        return property.missingElement();
    }
    values[tag < values.size() ? tag : 0] = value;
    return property.write(module());
}

ErrorCode AoCtrlBaseImpl::setExternalReference(PropertyId id, double value)
{
    if (const ErrorCode refusal = checkRules(WhenSelected | WhenNotRunning)) {
        return refusal;
    }
    MathInterval range;
    if (m_features.range(CFG_FeatureExtRefRange, range) == Success) {
        const double lowest = range.Min; // the record's may be misaligned
        const double highest = range.Max;
        value = std::max(lowest, std::min(highest, value));
    }
    double values[MAX_AO_CH_COUNT];
    std::ranges::fill(values, value);
    return PropWriteHelper(module(), id, sizeof values, values);
}
