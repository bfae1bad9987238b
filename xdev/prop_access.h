// The property gate: every property that the library reads from or writes to a driver module passes here.
// The module is always asked first. Where it does not know a property, the gate answers with a default or
// with a value derived from other properties, and accepts a write that would change nothing.
#ifndef PROP_ACCESS_H
#define PROP_ACCESS_H

#include <type_traits>

#include "user/daq_module.h"
#include "user/prop_copy.h"

// `size` and `buffer` as in user/prop_copy.h, `flags` of `PropFlag` with `OpGet`. A property that is not
// supported has size 0.
ErrorCode PropReadHelper(DaqModule& module, PropertyId id, uint32_t& size, void* buffer, uint32_t flags);

// The form in which properties keep a value: reals as double, everything else as a 32-bit integer. A few
// lists have one byte for each element; their functions say so.
template <class Value>
using Stored = std::conditional_t<std::is_floating_point_v<Value>, double, int32_t>;

// One number. A value that the gate supplies in place of the module's counts, whatever the answer.
template <class Value>
Value readValue(DaqModule& module, PropertyId id, Stored<Value> preset = {})
{
    Stored<Value> value = preset;
    uint32_t size = sizeof value;
    PropReadHelper(module, id, size, &value, OpGet);
    return Value(value);
}

// `flags` of `PropFlag` without `OpGet`.
ErrorCode PropWriteHelper(DaqModule& module, PropertyId id, uint32_t size, const void* buffer,
                          uint32_t flags);

// The module's own answer, else the configuration database's, else `ReadOnly`.
void PropAttributeHelper(DaqModule& module, PropertyId id, PropertyAttribute& attribute);

// The number of channels, ports' lines or counters of a function module; 0 when it does not tell.
uint32_t GetChannelCountMax(DaqModule& module);

#endif
