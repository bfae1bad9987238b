#include "cscl/base/scan_core.h"

#include <algorithm>

TriggerImpl* ScanCore::trigger(int32_t index)
{
    const std::span<TriggerImpl> all = triggers();
    return size_t(uint32_t(index)) < all.size() ? &all[uint32_t(index)] : nullptr;
}

void ScanCore::loadSettings()
{
    m_sampleSize = std::max(1u, readValue<uint32_t>(m_control.module(), CFG_FeatureDataSize));
    m_scanCount = readScanCount();
    const int32_t factor = delayFactor();
    for (TriggerImpl& trigger : devicesTriggers()) {
        trigger.loadDelay(factor);
    }
}

ErrorCode ScanCore::applySettings(uint32_t&)
{
    m_scanCount = readScanCount();
    const int32_t factor = delayFactor();
    for (TriggerImpl& trigger : devicesTriggers()) {
        trigger.applyDelay(factor);
    }
    return Success;
}

void ScanCore::clearSettings()
{
    for (TriggerImpl& trigger : triggers()) {
        trigger.clear();
    }
}

uint32_t ScanCore::readScanCount()
{
    return uint32_t(std::max(1, readValue<int32_t>(m_control.module(), m_scanIds.count, 1)));
}

bool ScanCore::hasStopTrigger()
{
    return std::ranges::any_of(devicesTriggers(), [](const TriggerImpl& trigger) {
        return trigger.source() != SignalNone && trigger.action() == TriggerStops;
    });
}

std::span<TriggerImpl> ScanCore::devicesTriggers()
{
    const std::span<TriggerImpl> all = triggers();
    if (m_scanIds.triggerCount == kNoProperty) {
        return all;
    }
    const size_t count = readValue<uint32_t>(m_control.module(), m_scanIds.triggerCount);
    return all.first(std::min(count, all.size()));
}

// Programs count a trigger's delay in scans, some devices in samples.
int32_t ScanCore::delayFactor()
{
    return readValue<int32_t>(m_control.module(), m_scanIds.method) == 0 ? int32_t(m_scanCount) : 1;
}
