// The lowest and the highest value that a setting takes.
#ifndef BOUNDS_H
#define BOUNDS_H

#include <algorithm>

#include "zelkctrl.h"

// Brings a value within its limits, with the warning for a program when that changes it. Not-a-number becomes
// the highest value.
template <class Value>
constexpr ErrorCode limitTo(Value& value, Value low, Value high)
{
    const Value written = value;
    value = std::max(low, std::min(high, value));
    return value == written ? Success : WarningPropValueOutOfRange;
}

struct Bounds {
    double low;
    double high;

    constexpr ErrorCode limit(double& value) const { return limitTo(value, low, high); }
    constexpr double limited(double value) const
    {
        limit(value);
        return value;
    }
};

#endif
