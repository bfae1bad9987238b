// What the property gate answers where a module itself does not.
#ifndef PROP_DEFAULTS_H
#define PROP_DEFAULTS_H

#include "xdev/prop_access.h"

// `size` holds the buffer's capacity, as for `PropReadHelper`.
ErrorCode ReadPropDefault(DaqModule& module, PropertyId id, uint32_t& size, void* buffer, uint32_t flags);

// The answer to a write that the module refused and that would change the value.
ErrorCode GetPropRefusal(ModuleType type, PropertyId id);

#endif
