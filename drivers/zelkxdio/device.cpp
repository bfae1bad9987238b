// Digital I/O cards, some with counters. The kernel driver counts their ports and counters.
#include "drivers/common/device/device_spec.h"
// @ao
// @dio
// @ct
// @cali
// @fw

const std::initializer_list<DeviceSpec> driverDevices = {
    {
        .version = "4, 0, 3, 0",
        .products =
            {
                0x803, // KX-446
                0x804, // KX-463
                0x805, // KX-474
                0x809, // KX-412
                0x80C, // KX-492
                0x80D, // KX-438
                0x80F, // KX-459
                0x82E, // KX-416
            },
        .blockSize = 2736,
        .head = {.boardId = 0x10, .boardVersion = 0x1C, .interrupt = 0x2C, .baseAddresses = {0x30, 32}},
        .registerPages = 1,
        .modules =
            {
                // @ao
                // @dio
                // @ct
                // @cali
                // @fw
            },
    },
};
