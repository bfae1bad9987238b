// What a plug-in says of its hardware. A driver's folder holds one `DeviceSpec` for each kind of device
// that it serves and a description for each of their modules; the framework does the rest.
#ifndef DEVICE_SPEC_H
#define DEVICE_SPEC_H

#include <algorithm>
#include <initializer_list>
#include <memory>

#include "drivers/common/device/module_part.h"
#include "drivers/common/device/private_region.h"
#include "drivers/common/device/time_base.h"

// How the device object makes one of its modules.
struct PartSpec {
    std::unique_ptr<ModulePart> (*make)(DeviceModule& device);
    bool (*present)(const DaqKernStub& kernel) = nullptr; // for a module that some products lack
};

// Whether the framework has room for what a description asks for. Those with a limit have their own function.
constexpr bool isWithinLimits(const auto&)
{
    return true;
}

template <class Part, const auto&... specs>
std::unique_ptr<ModulePart> makePart(DeviceModule& device)
{
    static_assert((isWithinLimits(specs) && ...), "a description is beyond the limits that its fields name");
    return std::make_unique<Part>(device, specs...);
}

// A module of a device: its class and its description, as in `part<AiModule, kAnalogInput>`.
template <class Part, const auto&... specs>
constexpr PartSpec part = {makePart<Part, specs...>};

// A module that only these products have, as in `only<ProductRV302>(part<AiModule, kAnalogInput>)`.
template <uint32_t... products>
constexpr PartSpec only(PartSpec part)
{
    part.present = [](const DaqKernStub& kernel) { return ((kernel.productId() == products) || ...); };
    return part;
}

struct BlockRange {
    uint32_t offset;
    uint32_t size;
};

// Where the kernel driver keeps what the device object tells of the hardware. Every block begins with its
// size and the product id. Interrupt and base addresses are those of a card.
struct BlockHead {
    uint32_t boardId;
    uint32_t boardVersion;
    bool versionOfBytes = false; // the board version is three bytes, not a word of 16, 8 and 8 bits
    uint32_t interrupt = 0;
    BlockRange baseAddresses = {0, 0};
};

// A kind of device. What has a default is left out where a device does not have it.
struct DeviceSpec {
    const char* version; // of the plug-in, as "4, 0, 8, 0"
    std::initializer_list<uint32_t> products;
    uint32_t blockSize; // of the memory shared with the kernel driver
    BlockHead head;

    // A card
    uint32_t registerPages = 0;  // without any it is a USB module, which can be unplugged while it is open
    uint32_t registerBaseAt = 0; // in the block: an address whose low bits tell where in its page they start
    TimeBaseSpec timeBase = {};
    PrivateRegionSpec privateRegion = {};

    // A USB module
    bool boardIdWritable = false;
    bool locatable = false; // it can blink to be found
    // What only the plug-in writes into the block, and so must carry over when the module was unplugged.
    std::initializer_list<BlockRange> ownSettings = {};

    std::initializer_list<PartSpec> modules = {};

    bool serves(uint32_t productId) const { return std::ranges::find(products, productId) != products.end(); }
};

// Each plug-in defines this: the devices that it serves. They differ in their blocks; which one to expect,
// the configuration database says.
extern const std::initializer_list<DeviceSpec> driverDevices;

#endif
