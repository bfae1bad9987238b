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

// What an input carries on the bench, in volts.
inline Signal benchSignal(size_t channel)
{
    const Signal signals[] = {
        sine(4, 1),
        square(-2, 2, 2),
        ramp(-3, 3, 0.5),
        [](double seconds) { return 4 * exp(-3 * fmod(seconds, 1)) * cos(40 * seconds); },
    };
    return signals[channel % std::size(signals)];
}

} // namespace sim

#endif
