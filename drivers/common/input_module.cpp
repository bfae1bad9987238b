#include "drivers/common/input_module.h"

#include <algorithm>

ChannelList InputModule::channelsFrom(uint32_t start, uint32_t count) const
{
    ChannelList list;
    uint32_t channel = readChannel(start % channels());
    for (uint32_t i = 0; i < count; i++) {
        list.add(channel);
        channel = nextChannel(channel);
    }
    return list;
}

ErrorCode InputModule::adjustRate(double asked, uint32_t stored, uint32_t scanned, double& rate,
                                  InputSettings* send) const
{
    const SampleClock& clock = m_bufferedSpec.clock;
    rate = std::max(clock.lowest / stored, std::min(clock.highest / stored, asked));
    if (send) {
        send->set(clock.divider, wholeDivider(clock.timeBase / (rate * scanned)) - 1);
    }
    return rate == asked ? Success : WarningPropValueOutOfRange;
}

TriggerScale InputModule::triggerScale(uint32_t) const
{
    return m_bufferedSpec.triggers.scale;
}
