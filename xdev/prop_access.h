// The property gate: every property that the library reads from or writes to a driver module passes here.
// The module is always asked first. Where it does not know a property, the gate answers with a default or
// with a value derived from other properties, and accepts a write that would change nothing.
#ifndef PROP_ACCESS_H
#define PROP_ACCESS_H

#include <mutex>

#include "user/daq_module.h"
#include "user/prop_copy.h"

constexpr PropertyId kNoProperty = PropertyId(-1);

// `size` and `buffer` as in user/prop_copy.h, `flags` of `PropFlag` with `OpGet`. A property that is not
// supported has size 0. One that is there but can't be read ends the whole operation: see `checkRead`.
ErrorCode PropReadHelper(DaqModule& module, PropertyId id, uint32_t& size, void* buffer, uint32_t flags);

// `flags` of `PropFlag` without `OpGet`. A module that is open for reading answers `ErrorPrivilegeNotHeld`.
// If the value to compare with can't be read, that is the answer: other settings can still be written.
ErrorCode PropWriteHelper(DaqModule& module, PropertyId id, uint32_t size, const void* buffer,
                          uint32_t flags = 0);

// Each write holds this lock. So does who reads a property, changes an element and writes all back, for as
// long as that takes: else it would undo what others write meanwhile.
std::unique_lock<std::recursive_mutex> lockProperties(const DaqModule& module);

// The module's own answer, else the configuration database's, else `ReadOnly`.
PropertyAttribute PropAttributeHelper(DaqModule& module, PropertyId id);

// The number of channels, ports' lines or counters of a function module; 0 when it does not tell.
uint32_t GetChannelCountMax(DaqModule& module);

#endif
