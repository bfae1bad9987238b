// What a plug-in says of its hardware. A driver's folder holds one `DeviceSpec` for each kind of device
// that it serves and a description for each of their modules; the framework does the rest.
#ifndef DEVICE_SPEC_H
#define DEVICE_SPEC_H

#include <algorithm>
#include <memory>
#include <span>
#include <type_traits>

#include "drivers/common/module_part.h"
#include "drivers/common/private_region.h"
#include "drivers/common/time_base.h"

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

// Where the kernel driver keeps what the device object reports. All blocks begin with their size and the
// product id. Base addresses and interrupt are those of a card; 0 where a device has none.
struct BlockSpec {
    uint32_t size;
    uint32_t boardId;
    uint32_t boardVersion;
    uint32_t interrupt = 0;
    uint32_t baseAddresses = 0;
    uint32_t baseAddressesSize = 0;
    bool versionOfBytes = false; // three bytes make the board version, not a word of 16, 8 and 8 bits
};

// Parts of the block that only the plug-in writes, so that it must carry them over when a USB module was
// unplugged.
struct BlockRange {
    uint32_t offset;
    uint32_t size;
};

struct DeviceSpec {
    const char* version; // of the plug-in, as "4, 0, 8, 0"
    std::span<const uint32_t> products;
    BlockSpec block;
    std::span<const PartSpec> modules = {};

    // Cards
    uint32_t registerPages = 0; // 0: a USB module, which can be unplugged while it is open
    uint32_t registerBaseAt =
        0; // word of the block whose lowest bits tell where in their page registers start
    TimeBaseSpec timeBase = {};
    PrivateRegionSpec privateRegion = {};

    // USB modules
    bool boardIdWritable = false;
    bool locatable = false; // it can blink to be found
    std::span<const BlockRange> ownSettings = {};

    bool serves(uint32_t productId) const { return std::ranges::find(products, productId) != products.end(); }
};

// Each plug-in defines this: its devices.
extern const std::span<const DeviceSpec> driverDevices;

#endif
