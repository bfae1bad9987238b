#include "drivers/common/clocked/input_module.h"

#include <math.h>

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

// The highest band also takes what lies above it.
Synthesizer::Setting Synthesizer::tune(double rate) const
{
    const auto band = std::ranges::find_if(bands.first(bands.size() - 1),
                                           [&](const SynthesizerBand& band) { return rate <= band.highest; });
    const double words = ldexp(band->divisor, int(tuningBits)) / reference; // for each sample a second
    const double word = ceil(rate * words);
    return {&*band, uint32_t(word), word / words};
}

// Of two that are as near, the lower one. The list rises.
static const FixedRate& nearestRate(std::span<const FixedRate> rates, double rate)
{
    size_t i = 0;
    while (i + 1 < rates.size() && rate > (rates[i].rate + rates[i + 1].rate) / 2) {
        i++;
    }
    return rates[i];
}

ErrorCode InputModule::adjustRate(double asked, uint32_t stored, uint32_t scanned, double& rate,
                                  InputSettings* send) const
{
    const SampleClock& clock = m_bufferedSpec.clock;
    const uint32_t sharing = !clock.shared ? 1 : clock.exact ? scanned : stored;
    const double lowest = clock.lowest / sharing;
    const double highest = clock.wholeHighest ? floor(clock.highest / sharing) : clock.highest / sharing;
    rate = std::max(lowest, std::min(highest, asked));
    const ErrorCode result = rate == asked ? Success : WarningPropValueOutOfRange;

    if (m_bufferedSpec.synthesizer.bands.empty()) {
        rate = divideClock(rate, scanned, send);
    } else {
        rate = std::max(lowest, std::min(highest, tuneClock(rate, send)));
    }
    return result;
}

double InputModule::tuneClock(double rate, InputSettings* send) const
{
    const Synthesizer& synthesizer = m_bufferedSpec.synthesizer;
    const Synthesizer::Setting setting = synthesizer.tune(rate);
    if (send) {
        send->set(synthesizer.tuning, setting.tuning);
        send->set(synthesizer.codes[0], setting.band->codes[0]);
        send->set(synthesizer.codes[1], setting.band->codes[1]);
    }
    return setting.rate;
}

double InputModule::divideClock(double rate, uint32_t scanned, InputSettings* send) const
{
    const SampleClock& clock = m_bufferedSpec.clock;
    if (!clock.rates.empty()) {
        const FixedRate& nearest = nearestRate(clock.rates, rate);
        rate = nearest.rate;
        if (send) {
            send->set(clock.rateCode, nearest.code);
        }
    }
    const double ofScans = clock.shared && !clock.ofScans ? timeBase() / scanned : timeBase();
    const uint32_t divider = wholeDivider(ofScans / rate);
    if (send) {
        const bool used =
            !clock.internalOnly || send->get(m_bufferedSpec.settings.clockSource) == SignalInternalClock;
        send->set(clock.divider, used ? divider - clock.lessOne : 0);
    }
    return clock.exact ? ofScans / divider : rate;
}

double InputModule::limitRate(double rate) const
{
    const SampleClock& clock = m_bufferedSpec.clock;
    return std::max(clock.lowest, std::min(clock.highest, rate));
}

uint32_t InputModule::dividerOf(double rate) const
{
    return wholeDivider(m_bufferedSpec.clock.timeBase / limitRate(rate));
}

TriggerScale InputModule::triggerScale(uint32_t) const
{
    return m_bufferedSpec.triggers.scale;
}
