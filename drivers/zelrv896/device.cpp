// RV-896: USB analog-output module.
#include "drivers/common/device/device_spec.h"
// @ao
// @dio
// @ct
// @cali
// @fw

const std::initializer_list<DeviceSpec> driverDevices = {
    {
        .version = "4, 0, 6, 0",
        .products = {ProductRV896},
        .blockSize = 156,
        .head = {.boardId = 0x0C, .boardVersion = 0x10},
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
