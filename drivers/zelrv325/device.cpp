// RV-325: USB digital I/O module with counters.
#include "drivers/common/device/device_spec.h"
#include "drivers/zelrv325/counters.h"
#include "drivers/zelrv325/digital_lines.h"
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
                {0x3C, 2}, // a byte per port, which is only carried over
            },
        .modules =
            {
                part<DioModule, kDigitalLines>,
                part<UsbCounters, kCounters, kMeasurement>,
                part<FwModule, kFirmware>,
            },
    },
};
