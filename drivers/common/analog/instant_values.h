// The test that every kind of analog output makes of the values of an instant write.
#ifndef INSTANT_VALUES_H
#define INSTANT_VALUES_H

#include <math.h>
#include <stdint.h>

#include <algorithm>

// Not-a-number, as from 0/0, has no code, and that of any number could drive a machine to its end stop.
inline bool areNumbers(const double* values, uint32_t count)
{
    return std::none_of(values, values + count, [](double value) { return isnan(value); });
}

#endif
