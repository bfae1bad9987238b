#include "cscl/base/settings.h"

#include <algorithm>

ErrorCode ScanChannelImpl::keep(int32_t ScanChannelImpl::*member, int32_t value)
{
    if (const ErrorCode refusal = owner->checkRules(WhenNotRunning)) {
        return refusal;
    }
    this->*member = value;
    owner->OnPropChanged(CFG_SectionDataCount);
    return Success;
}

void ScanChannelImpl::load(int32_t sectionLength)
{
    intervalCount = sectionLength;
    samples = sectionLength ? 2 * sectionLength : kDefaultSamples;
}

// Sections and buffers count the samples of all channels.
ErrorCode ScanChannelImpl::apply(uint32_t channels, uint32_t& bufferLength) const
{
    const int64_t section = int64_t(intervalCount) * channels;
    const int64_t buffer = int64_t(samples) * channels;
    if (std::min(section, buffer) < 0 || std::max(section, buffer) > INT32_MAX) {
        return ErrorParamOutOfRange;
    }
    setValue(CFG_SectionDataCount, int32_t(section));
    bufferLength = uint32_t(buffer);
    return Success;
}

int32_t RecordImpl::get(PropertyId id) const
{
    return value<int32_t>(id, id == CFG_RecordCycles ? 1 : 0);
}

ErrorCode RecordImpl::set(PropertyId id, int32_t value)
{
    return setValue(id, value, kSettingRules);
}

namespace {

bool isReal(TriggerSetting setting)
{
    return setting == &TriggerIds::level || setting == &TriggerIds::hysteresisIndex ||
           setting == &TriggerIds::filterCutoffFreq;
}

} // namespace

double TriggerImpl::get(TriggerSetting setting) const
{
    if (setting == &TriggerIds::delayCount) {
        return delayCount;
    }
    return isReal(setting) ? value<double>(ids.*setting) : value<int32_t>(ids.*setting);
}

ErrorCode TriggerImpl::set(TriggerSetting setting, double value)
{
    if (setting == &TriggerIds::delayCount) {
        return setDelayCount(int32_t(value));
    }
    // The hysteresis can be changed while the control runs.
    const int rules = setting == &TriggerIds::hysteresisIndex ? ThenNotify : kSettingRules;
    return isReal(setting) ? setValue(ids.*setting, value, rules)
                           : setValue(ids.*setting, int32_t(value), rules);
}

// Keeps a count that is out of range, too; the device has the last word when the control prepares.
ErrorCode TriggerImpl::setDelayCount(int32_t count)
{
    if (const ErrorCode refusal = owner->checkRules(WhenNotRunning)) {
        return refusal;
    }
    owner->OnPropChanged(ids.delayCount);
    delayCount = count;
    MathInterval range = {};
    uint32_t size = sizeof range;
    PropReadHelper(module(), ids.delayRange, size, &range, OpGet);
    return count < range.Min || count > range.Max ? WarningPropValueOutOfRange : Success;
}
