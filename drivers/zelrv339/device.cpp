// RV-339: USB digital I/O modules with counters.
#include "drivers/common/device/device_spec.h"
#include "drivers/zelrv339/counters.h"
#include "drivers/zelrv339/digital_lines.h"
#include "drivers/zelrv339/firmware.h"

const std::initializer_list<DeviceSpec> driverDevices = {
    {
        .version = "4, 2, 3, 0",
        .products =
            {
                ProductRV339BE,
                ProductRV339LBE,
            },
        .blockSize = 200,
        .head = {.boardId = 0x0C, .boardVersion = 0x10, .versionOfBytes = true},
        .boardIdWritable = true,
        .locatable = true,
        .ownSettings =
            {
                {0x22, 6}, // digital inputs read inverted
                {0x5C, 6}, // a byte per port, which is only carried over
            },
        .modules =
            {
                only<ProductRV339BE>(part<Rv339Lines, kSixPorts>),
                only<ProductRV339LBE>(part<Rv339Lines, kThreePorts>),
                part<Rv339Counters, kCounters, kMeasurement>,
                part<FwModule, kFirmware>,
            },
    },
};
