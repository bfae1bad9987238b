// From the values that a program wants at its analog outputs to the codes of their converters.
#ifndef OUTPUT_CODES_H
#define OUTPUT_CODES_H

#include <math.h>

#include <algorithm>
#include <span>

#include "drivers/common/analog/scale_map.h"

// What the map makes of a value, cut to a whole number from 0 to `highest`. No value, however far out,
// reaches the opposite end; not-a-number, as the value or from the map, gives 0.
uint32_t scaleToCode(const ScaleMap& map, double value, uint32_t highest);

// Makes codes of `count` values, which take the maps in turn. Each code is shifted left by `shift` bits.
void scaleToCodes(std::span<const ScaleMap* const> maps, const double* values, uint32_t* codes, size_t count,
                  uint32_t highest, uint32_t shift);

// The test that every kind of analog output makes of the values of an instant write: not-a-number, as from
// 0/0, has no code, and that of any number could drive a machine to its end stop.
inline bool areNumbers(const double* values, uint32_t count)
{
    return std::none_of(values, values + count, [](double value) { return isnan(value); });
}

#endif
