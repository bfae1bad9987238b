// What stands in for a device and its modules while a control is not bound to one. Properties can't be read
// or written through them and operations fail, so nothing above has to ask whether there is a device.
#ifndef CSCL_DUMMY_MODULES_H
#define CSCL_DUMMY_MODULES_H

#include "user/daq_module.h"

DaqDevModule& dummyDevice();

// Null for a type that is no function module's.
DaqModule* dummyModule(ModuleType type);

#endif
