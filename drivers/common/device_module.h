// The device object of every plug-in: one open card or USB module with its function modules, made and
// driven by a `DeviceSpec`.
#ifndef DEVICE_MODULE_H
#define DEVICE_MODULE_H

#include <vector>

#include "drivers/common/device_spec.h"

class DeviceModule final : public DaqDevModule {
public:
    // What a plug-in's factory does: opens the device as the one of `devices` that knows its product.
    static ErrorCode create(std::span<const DeviceSpec> devices, int32_t deviceNumber, AccessMode mode,
                            DaqDevModule** device);

    explicit DeviceModule(const DeviceSpec& spec)
        : m_spec(spec)
    {
    }

    ~DeviceModule();

    int32_t getNumber() override { return m_kernel.number(); }
    AccessMode getMode() override { return m_kernel.mode(); }
    ErrorCode PropAccess(PropertyId id, uint32_t& size, void* buffer, uint32_t flags) override;
    ErrorCode EventGetHandle(EventId id, HANDLE& handle) override;
    ErrorCode EventGetStatus(EventId id, EventStatus& status) override;
    ErrorCode EventClearFlag(EventId id, EventStatus& status) override;
    void Close() override;
    ErrorCode Refresh() override;
    ErrorCode Reset(uint32_t state) override;
    ErrorCode GetModule(ModuleType type, uint32_t index, DaqModule*& module) override;

    DaqKernStub& kernel() { return m_kernel; }
    RegWindow& registers() { return m_registers; }

    // For a module that works on another one, which must stand before it in the description.
    template <class Module>
    Module* find() const
    {
        for (const PartSpec::Made& made : m_parts) {
            if (auto* module = dynamic_cast<Module*>(made.part.get())) {
                return module;
            }
        }
        return nullptr;
    }

private:
    ErrorCode open(int32_t deviceNumber, AccessMode mode);
    ErrorCode readProperty(PropertyId id, uint32_t& size, void* buffer);
    ErrorCode writeProperty(PropertyId id, uint32_t size, const void* buffer);

    const DeviceSpec& m_spec;
    DaqKernStub m_kernel;
    RegWindow m_registers;
    std::vector<PartSpec::Made> m_parts;
};

#endif
