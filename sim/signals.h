// Wave forms for the inputs of simulated cards.
#ifndef ZELK_SIM_SIGNALS_H
#define ZELK_SIM_SIGNALS_H

#include <math.h>

#include <functional>

namespace sim {

// The value at an input, in the unit of its range, at a time in seconds.
using Signal = std::function<double(double seconds)>;

inline Signal constant(double value)
{
    return [=](double) { return value; };
}

inline Signal sine(double amplitude, double frequency, double offset = 0)
{
    return [=](double seconds) { return offset + amplitude * sin(2 * M_PI * frequency * seconds); };
}

// High in the first half of each period.
inline Signal square(double low, double high, double frequency)
{
    return [=](double seconds) { return fmod(seconds * frequency, 1) < 0.5 ? high : low; };
}

// Rises from `low` to `high` in each period.
inline Signal ramp(double low, double high, double frequency)
{
    return [=](double seconds) { return low + (high - low) * fmod(seconds * frequency, 1); };
}

// What an input with this range carries on the bench. The wave forms swing within 5 volts; a range that can't
// show that has them about its middle, and a current loop about 12 mA.
inline double benchValue(size_t channel, double seconds, double low, double high, bool isCurrent)
{
    static const Signal signals[] = {
        sine(4, 1),
        square(-2, 2, 2),
        ramp(-3, 3, 0.5),
        [](double time) { return 4 * exp(-3 * fmod(time, 1)) * cos(40 * time); },
    };
    const double volts = signals[channel % std::size(signals)](seconds);
    if (isCurrent) {
        return 12 + volts;
    }
    return low <= -5 && high >= 5 ? volts : (low + high) / 2 + volts / 16 * (high - low);
}

} // namespace sim

#endif
