// The handles that programs work with: the addresses of open devices and of their modules.
//
// A program may hold a handle for longer than its device is open, or pass it to the wrong function, so an
// address is looked up here before anything at it is touched.
#ifndef XDEV_HANDLES_H
#define XDEV_HANDLES_H

#include "user/daq_module.h"

class XDevHandles {
public:
    // The address is a handle until `Remove` of the device, which may be the module itself.
    static void Add(DaqDevModule& device, DaqModule& module);
    // Of the device and of all its modules.
    static void Remove(const DaqDevModule& device);

    // Null unless the handle is one of a device or module, and of this kind.
    static DaqModule* Find(void* handle);
    template <class Module>
    static Module* Find(void* handle)
    {
        DaqModule* const module = Find(handle);
        return module && module->getType() == Module::Kind ? static_cast<Module*>(module) : nullptr;
    }
};

#endif
