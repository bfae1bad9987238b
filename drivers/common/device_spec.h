// What a plug-in says of its hardware. A driver's folder holds one `DeviceSpec` for each kind of device
// that it serves and a description for each of their modules; the framework does the rest.
#ifndef DEVICE_SPEC_H
#define DEVICE_SPEC_H

#include <memory>
#include <span>
#include <type_traits>

#include "drivers/common/module_part.h"
#include "user/daq_module.h"

// How the device object makes one of its modules.
struct PartSpec {
    struct Made {
        std::unique_ptr<ModulePart> part;
        DaqModule* module; // what callers get of it; null for a part that serves the device object alone
    };

    Made (*make)(DeviceModule& device);
    bool (*present)(const DaqKernStub& kernel) = nullptr; // for a module that some products lack
};

template <class Part, const auto&... specs>
PartSpec::Made makePart(DeviceModule& device)
{
    auto part = std::make_unique<Part>(device, specs...);
    DaqModule* module = nullptr;
    if constexpr (std::is_base_of_v<DaqModule, Part>) {
        module = part.get();
    }
    return {std::move(part), module};
}

// A module of a device: its class and its description, as in `part<AiModule, kAnalogInput>`.
template <class Part, const auto&... specs>
constexpr PartSpec part = {makePart<Part, specs...>};

// Where the kernel driver keeps what the device object reports; 0 for what the device does not have.
struct BlockSpec {
    uint32_t size;
    uint32_t boardId;
    uint32_t boardVersion;
    uint32_t interrupt = 0;
    uint32_t baseAddresses = 0;
    uint32_t baseAddressesSize = 0;
};

struct DeviceSpec {
    const char* version; // of the plug-in, as "4, 0, 8, 0"
    std::span<const uint32_t> products;
    BlockSpec block;
    uint32_t registerPages = 0; // of a card
    std::span<const PartSpec> modules = {};
};

// Each plug-in defines this: its devices.
extern const std::span<const DeviceSpec> driverDevices;

#endif
