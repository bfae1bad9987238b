// The device object of every plug-in: one open card or USB module with its function modules, made and
// driven by a `DeviceSpec`.
#ifndef DEVICE_MODULE_H
#define DEVICE_MODULE_H

#include <vector>

#include "drivers/common/device/device_spec.h"

class DeviceModule final : public DaqDevModule {
public:
    // What a plug-in's factory does: opens the device as the one of `devices` that knows its product.
    static ErrorCode create(std::initializer_list<DeviceSpec> devices, int32_t deviceNumber, AccessMode mode,
                            DaqDevModule** device);

    explicit DeviceModule(const DeviceSpec& spec);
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
    ErrorCode ReadPrivRgn(uint32_t signature, uint32_t length, uint8_t* data) override;
    ErrorCode WritePrivRgn(uint32_t signature, uint32_t length, uint8_t* data) override;
    ErrorCode SynchronizeTimebase() override;
    double CalculateAbsoluteTime(const double& relativeTime) override;
    ErrorCode OnDeviceStateChanged(int32_t state) override;

    // Registers of a card by their address on the machine, for diagnosis.
    using DaqDevModule::ReadRegister;
    using DaqDevModule::WriteRegister;
    virtual ErrorCode ReadRegister(uint64_t address, uint32_t length, void* data);
    virtual ErrorCode WriteRegister(uint64_t address, uint32_t length, void* data);

    // For the modules
    DaqKernStub& kernel() { return m_kernel; }
    RegWindow& registers() { return m_registers; }
    Mailbox& mailbox() { return m_mailbox; }
    TimeBase& timeBase() { return m_timeBase; }
    // In every block it stands behind the board's version.
    uint32_t firmwareVersion() const { return m_kernel.read<uint32_t>(m_spec.head.boardVersion + 4); }

    // A module that stands before the asking one in the device's description; null when there is none.
    template <class Module>
    Module* find() const
    {
        for (const auto& part : m_parts) {
            if (auto* module = dynamic_cast<Module*>(part.get())) {
                return module;
            }
        }
        return nullptr;
    }

private:
    ErrorCode open(int32_t deviceNumber, AccessMode mode);
    bool isCard() const { return m_spec.registerPages != 0; }
    ErrorCode readProperty(const PropertyAccess& access);
    ErrorCode writeProperty(const PropertyAccess& access);
    ErrorCode sendValue(const PropertyAccess& access, uint32_t request, uint32_t highest);
    ErrorCode comeBack();

    const DeviceSpec& m_spec;
    DaqKernStub m_kernel;
    RegWindow m_registers;
    Mailbox m_mailbox;
    PrivateRegion m_privateRegion;
    TimeBase m_timeBase;
    std::vector<std::unique_ptr<ModulePart>> m_parts;
    int32_t m_state = 0; // last one reported
};

#endif
