// RV-325: USB digital I/O module with counters.
#include "drivers/common/device/device_spec.h"
// @ao
// @dio
// @ct
// @cali
// @fw
#include "drivers/zelrv325/firmware.h"

const std::initializer_list<DeviceSpec> driverDevices = {
    {
        .version = "4, 2, 1, 0",
        .products = {ProductRV325},
        .blockSize = 128,
        .head = {.boardId = 0x0C, .boardVersion = 0x10, .versionOfBytes = true},
        .boardIdWritable = true,
        .locatable = true,
        .ownSettings =
            {
                {0x1C, 2}, // digital inputs read inverted
                {0x3C, 2},
            },
        .modules =
            {
                // @ao
                // @dio
                // @ct
                // @cali
                // @fw
                part<FwModule, kFirmware>,
            },
    },
};
