// Properties that are one number, read and written through the property gate.
#ifndef PROP_VALUE_H
#define PROP_VALUE_H

#include <type_traits>

#include "xdev/prop_access.h"

// The form in which properties keep a value: reals as double, everything else as a 32-bit integer. A few
// lists have one byte for each element; their functions say so.
template <class Value>
using Stored = std::conditional_t<std::is_floating_point_v<Value>, double, int32_t>;

// A value that the gate supplies in place of the module's counts, whatever the answer.
template <class Value>
Value readValue(DaqModule& module, PropertyId id, Stored<Value> preset = {})
{
    Stored<Value> value = preset;
    uint32_t size = sizeof value;
    PropReadHelper(module, id, size, &value, OpGet);
    return Value(value);
}

template <class Value>
ErrorCode writeValue(DaqModule& module, PropertyId id, Value value)
{
    Stored<Value> stored = Stored<Value>(value); // some modules put what they have taken in its place
    return PropWriteHelper(module, id, sizeof stored, &stored);
}

#endif
