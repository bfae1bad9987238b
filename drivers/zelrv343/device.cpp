// RV-343: USB digital I/O module.
#include "drivers/common/device/device_spec.h"
#include "drivers/zelrv343/digital_lines.h"
#include "drivers/zelrv343/firmware.h"

const std::initializer_list<DeviceSpec> driverDevices = {
    {
        .version = "4, 2, 1, 0",
        .products = {ProductRV343},
        .blockSize = 160,
        .head = {.boardId = 0x0C, .boardVersion = 0x10, .versionOfBytes = true},
        .boardIdWritable = true,
        .locatable = true,
        .ownSettings =
            {
                {0x1C, 1}, // digital inputs read inverted
                {0x78, 1}, // a byte per port, which is only carried over
            },
        .modules =
            {
                part<DioModule, kDigitalLines>,
                part<FwModule, kFirmware>,
            },
    },
};
