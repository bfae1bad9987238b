// KX-615: counter card with digital I/O.
#include "drivers/common/device/device_spec.h"
#include "drivers/zelkx615/counters.h"
#include "drivers/zelkx615/digital_lines.h"
#include "drivers/zelkx615/firmware.h"

const std::initializer_list<DeviceSpec> driverDevices = {
    {
        .version = "4, 1, 7, 0",
        .products = {ProductKX615},
        .blockSize = 1452,
        .head = {.boardId = 0x10, .boardVersion = 0x1C, .interrupt = 0x28, .baseAddresses = {0x2C, 32}},
        .registerPages = 1,
        .privateRegion = writeOnlyRegion(0x41000),
        .modules =
            {
                part<Kx615Lines, kDigitalLines>,
                part<Kx615Counters, kCounters, kBufferedCounters>,
                part<FwModule, kFirmware>,
            },
    },
};
