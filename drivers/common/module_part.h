// What the device object asks of each of its modules. A function module derives from its interface and
// from this class:
//
//     class AiModule : public DaqAiModule, public ModulePart
//
// Modules are made once the device is open, in the order of the device's description, and destroyed in
// the opposite order before it closes: a constructor finds block, registers and the modules before it
// ready, a destructor ends what the module has running. Every hook is called with the device locked.
#ifndef MODULE_PART_H
#define MODULE_PART_H

#include "drivers/common/kern_stub.h"
#include "drivers/common/reg_window.h"

class DeviceModule;

class ModulePart {
public:
    explicit ModulePart(DeviceModule& device);
    virtual ~ModulePart() = default;

    // Takes from the block what the module keeps a copy of: once after all modules were made, and again
    // whenever a device opened with `ModeRead` is refreshed, since others change its settings.
    virtual ErrorCode reload() { return Success; }

    // Releases buffered operations and resets counters.
    virtual ErrorCode reset() { return Success; }

    // A USB module is back after it was unplugged: sends it the settings that the block still holds.
    virtual void restore() {}

protected:
    DaqKernStub& m_kernel;
    RegWindow& m_registers; // of a card; USB modules have none
};

#endif
