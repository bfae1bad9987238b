#include "cscl/base/settings.h"

#include <algorithm>

ErrorCode ScanChannelImpl::keep(std::atomic<int32_t>& setting, int32_t value) const
{
    return notify(owner->keep(setting, value), ThenNotify);
}

void ScanChannelImpl::load(int32_t sectionLength)
{
    intervalCount = sectionLength;
    samples = sectionLength ? 2 * std::clamp(sectionLength, INT32_MIN / 2, INT32_MAX / 2) : kDefaultSamples;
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

// Keeps a count that is out of range, too; the device has the last word when the control prepares.
ErrorCode TriggerImpl::setDelayCount(int32_t count)
{
    if (const ErrorCode refusal = owner->checkRules(WhenNotRunning)) {
        return refusal;
    }
    owner->OnPropChanged();
    m_delayCount = count;
    const auto range = readElement<MathInterval>(module(), m_ids.delayRange, 0);
    return count < range.Min || count > range.Max ? WarningPropValueOutOfRange : Success;
}

void TriggerImpl::loadDelay(int32_t factor)
{
    m_delayCount = value<int32_t>(m_ids.delayCount) / factor;
}

void TriggerImpl::applyDelay(int32_t factor)
{
    const int64_t delay = std::clamp<int64_t>(int64_t(m_delayCount) * factor, INT32_MIN, INT32_MAX);
    setValue(m_ids.delayCount, int32_t(delay));
    loadDelay(factor);
}
