// Digital I/O cards with an interrupt for each channel.
#include "drivers/common/device/device_spec.h"
// @ao
// @dio
// @ct
// @cali
// @fw

const std::initializer_list<DeviceSpec> driverDevices = {
    {
        .version = "4, 0, 6, 0",
        .products =
            {
                0x81F, // KX-412H
                0x820, // KX-474H
                0x82F, // KX-403H
                0x830, // KX-405H
                0x832, // KX-487DIO
                0x833, // KX-487DI
                0x834, // KX-487DO
                0x839, // KX-425UH
                0x83A, // KX-425U
                0x843, // KX-409AH
                0x844, // KX-409DH
            },
        .blockSize = 3108,
        .head = {.boardId = 0x10, .boardVersion = 0x1C, .interrupt = 0x2C, .baseAddresses = {0x30, 32}},
        .registerPages = 1,
        .privateRegion = writeOnlyRegion(0x1000),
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
