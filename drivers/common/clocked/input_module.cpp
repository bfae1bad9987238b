#include "drivers/common/clocked/input_module.h"

#include <math.h>

bool hasStopTrigger(const InputSettings& settings, const InputSettingsLayout& layout)
{
    return std::ranges::any_of(layout.triggers, [&](uint32_t trigger) {
        return trigger != 0 && settings.get<SignalDrop>(trigger + TriggerSourceAt) != SignalNone &&
               settings.get<TriggerAction>(trigger + TriggerActionAt) == TriggerStops;
    });
}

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

ChannelList InputModule::allChannelsFrom(uint32_t start) const
{
    ChannelList list;
    const uint32_t first = readChannel(start % channels());
    for (uint32_t i = 0; i < channels(); i++) {
        const uint32_t channel = (first + i) % channels();
        if (readChannel(channel) == channel) {
            list.add(channel);
        }
    }
    return list;
}

ErrorCode InputModule::adjustScanStart(uint32_t& start) const
{
    const bool exists = start < channels();
    start %= channels();
    return exists ? Success : WarningPropValueOutOfRange;
}

ErrorCode InputModule::adjustScanCount(uint32_t start, uint32_t& count) const
{
    uint32_t most = channelCount();
    if (!m_bufferedSpec.scanWraps) {
        adjustScanStart(start);
        const ChannelList all = allChannelsFrom(start);
        const auto upToLast = std::ranges::count_if(all, [&](uint32_t each) { return each >= *all.begin(); });
        most = std::min(most, uint32_t(upToLast));
    }
    return limitTo(count, 1u, most);
}

Bounds InputModule::rateBounds(const ScanCounts& counts) const
{
    const SampleClock& clock = m_bufferedSpec.clock;
    if (clock.sharing == RateSharing::None) {
        return clock.rates;
    }
    const double highest = clock.rates.high / counts.asked;
    return {clock.rates.low / counts.asked,
            clock.sharing == RateSharing::WholeRates ? floor(highest) : highest};
}

double InputModule::setClock(double rate, const ScanCounts& counts, InputSettings& send) const
{
    const SampleClock& clock = m_bufferedSpec.clock;
    const double undivided = clock.sharing == RateSharing::None ? timeBase() : timeBase() / counts.scanned;
    return setDivider(send, clock.divider, clock.lessOne, undivided, rate);
}

ErrorCode InputModule::chooseRing(const RingDemand& demand, uint32_t attempt, uint64_t& samples)
{
    samples = ringSize(demand, m_bufferedSpec.sizing, attempt);
    return Success;
}
