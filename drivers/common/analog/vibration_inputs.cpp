#include "drivers/common/analog/vibration_inputs.h"

#include <math.h>

namespace {

// Never less than the rate asked for. The highest band also takes what lies above it.
Synthesizer::Setting tuneOnce(const Synthesizer& synthesizer, double rate)
{
    constexpr double kRoundingError = 1e-6; // a rate that a word makes must give that word again
    const auto lower = synthesizer.bands.first(synthesizer.bands.size() - 1);
    const size_t index =
        std::ranges::count_if(lower, [&](const SynthesizerBand& band) { return band.highest < rate; });
    const SynthesizerBand& band = synthesizer.bands[index];
    const double steps = ldexp(band.divisor, int(synthesizer.tuningBits)) / synthesizer.reference; // for 1 Hz
    const double word = ceil(rate * steps - kRoundingError);
    return {band, uint32_t(word), word / steps};
}

} // namespace

// The rate that the synthesizer makes of one at the end of a band lies in the next band, whose words the card
// expects.
Synthesizer::Setting Synthesizer::tune(double rate, const Bounds& rates) const
{
    const double made = rates.limited(tuneOnce(*this, rate).rate);
    const Setting again = tuneOnce(*this, made);
    return {again.band, again.tuning, made};
}

double VibrationInputs::setClock(double rate, const ScanCounts&, InputSettings& send) const
{
    const Synthesizer::Setting setting = m_synthesizer.tune(rate, m_bufferedSpec.clock.rates);
    send.set(m_synthesizer.tuning, setting.tuning);
    send.set(m_synthesizer.codes[0], setting.band.codes[0]);
    send.set(m_synthesizer.codes[1], setting.band.codes[1]);
    return setting.rate;
}
