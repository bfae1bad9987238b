// What the device object asks of each of its modules. One for programs also derives from its interface, as
// `FunctionModule` does. A part without an interface serves the device object alone: it adds properties or
// keeps settings.
//
// Modules are made once the device is open, in the order of the device's description, and destroyed in
// the opposite order before it closes: a constructor finds block, registers and the modules before it
// ready, a destructor ends what the module has running. Every hook is called with the device locked;
// a destructor is not, and so may join a worker.
#ifndef MODULE_PART_H
#define MODULE_PART_H

#include "drivers/common/device/kern_stub.h"
#include "drivers/common/device/property_access.h"
#include "drivers/common/device/reg_window.h"

class DeviceModule;

class ModulePart {
public:
    explicit ModulePart(DeviceModule& device);
    ModulePart(const ModulePart&) = delete;
    ModulePart& operator=(const ModulePart&) = delete;
    virtual ~ModulePart() = default;

    // Takes from the block what the module keeps a copy of: once after all modules were made, and again
    // whenever a device opened with `ModeRead` is refreshed, since others change its settings.
    virtual void reload() {}

    // Releases buffered operations and resets counters.
    virtual ErrorCode reset() { return Success; }

    // A USB module is unplugged, and comes back without its settings. Each of these is called for all modules
    // before the next one:
    // 1. Asks the module's worker to stop, without waiting for it.
    virtual void unplugged() {}
    // 2. The module is back, and the block still as it was: sends what keeps the hardware safe.
    virtual void restoreProtection() {}
    // 3. Sends the settings that the block holds. Not with `ModeRead`, where this is up to others.
    virtual void restore() {}
    // 4. Asks again for what this opener was waiting for.
    virtual void rearm() {}
    // 5. The new block is in place: the module may have refused settings, or be another one with other
    // calibration codes. Not with `ModeRead` either.
    virtual void restored() {}

    // The device closes, and the module is still whole: ends work that needs hooks of a derived class. Called
    // without the lock, like a destructor.
    virtual void stopWork() {}

    // Properties of the device, not of the module.
    virtual ErrorCode accessDeviceProperty(const PropertyAccess&) { return ErrorPropNotSpted; }

protected:
    // Signals a change to those who watch the device, when the program wants it and it has not failed.
    virtual ErrorCode notify(const PropertyAccess& access, ErrorCode result);

    DaqKernStub& m_kernel;
    RegWindow& m_registers; // of a card; USB modules have none
};

// A module of inputs, outputs or counters, which has properties.
template <class Interface>
class FunctionModule : public Interface, public ModulePart {
public:
    using ModulePart::ModulePart;

    AccessMode getMode() override { return m_kernel.mode(); }
    ErrorCode PropAccess(PropertyId id, uint32_t& size, void* buffer, uint32_t flags) override
    {
        const std::lock_guard hold(m_kernel);
        const PropertyAccess access = {id, size, buffer, flags};
        const ErrorCode result = accessProperty(access);
        return result == ErrorPropNotSpted ? access.answerStored(m_kernel.productId(), Interface::Kind)
                                           : result;
    }

protected:
    // Answers `ErrorPropNotSpted` for a property that is left to the configuration database.
    virtual ErrorCode accessProperty(const PropertyAccess& access) = 0;
};

#endif
