// The handles that programs work with: the addresses of open devices and of their modules.
//
// A program may hold a handle for longer than its device is open, or pass it to the wrong function, so an
// address is looked up here before anything at it is touched.
#ifndef XDEV_HANDLES_H
#define XDEV_HANDLES_H

#include <vector>

#include "user/daq_module.h"
#include "user/guarded.h"
#include "xdev/module_buffer.h"
#include "xdev/module_slot.h"

class XDevHandles {
public:
    // The address is a handle until `Remove` of the device, which may be the module itself.
    static void Add(DaqDevModule& device, DaqModule& module);
    // Of the device and of all its modules. Waits for the calls that other threads have in them, and stops a
    // run that such a call waits for.
    static void Remove(const DaqDevModule& device);

    // Of a module that is a handle; it lasts as long.
    static ModuleBuffer& BufferOf(const DaqModule& module, ModuleBuffer::Which which = ModuleBuffer::Main);
    static std::vector<ModuleBuffer*> BuffersOf(const DaqDevModule& device);

    // The device or module of a caller's handle. Refuses what is none, or of another kind, with
    // `ErrorHandleNotValid` (see `guarded`).
    static Lent<DaqModule> Require(void* handle, ModuleType type = DaqAny);
};

#endif
