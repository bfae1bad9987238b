// KX-693: analog-output cards.
#include "drivers/common/device/device_spec.h"
// @ao
// @dio
// @ct
// @cali
// @fw

const std::initializer_list<DeviceSpec> driverDevices = {
    {
        .version = "4, 0, 4, 0",
        .products =
            {
                ProductKX693,
                ProductKX693L,
            },
        .blockSize = 244,
        .head = {.boardId = 0x10, .boardVersion = 0x1C, .interrupt = 0x28, .baseAddresses = {0x2C, 24}},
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
