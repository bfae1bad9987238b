// KL-247: multifunction PCI cards.
#include "drivers/common/device/device_spec.h"
#include "drivers/zelkl247/analog_input.h"
// @ao
// @dio
// @ct
// @cali
// @fw

const std::initializer_list<DeviceSpec> driverDevices = {
    {
        .version = "4, 2, 0, 0",
        .products =
            {
                0x859, // KL-247B
                0x85C, // KL-247LB, without analog output
                0x85D, // KL-247H
            },
        .blockSize = 50172,
        .head = {.boardId = 0x0C, .boardVersion = 0x10, .interrupt = 0x24, .baseAddresses = {0x28, 24}},
        .registerPages = 1,
        .privateRegion = kPrivateRegion,
        .modules =
            {
                only<0x859, 0x85C>(part<AiModule, kInputs, kClockedInputs>),
                only<0x85D>(part<AiModule, kInputs, kFastClockedInputs>),
                // @ao
                // @dio
                // @ct
                // @cali
                // @fw
            },
    },
};
