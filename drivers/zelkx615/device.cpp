// KX-615: counter card with digital I/O.
#include "drivers/common/device/device_spec.h"
// @ao
// @dio
#include "drivers/zelkx615/digital_lines.h"
// @ct
#include "drivers/zelkx615/counters.h"
// @cali
// @fw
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
                // @ao
                // @dio
                part<Kx615Lines, kDigitalLines>,
                // @ct
                part<Kx615Counters, kCounters, kBufferedCounters>,
                // @cali
                // @fw
                part<FwModule, kFirmware>,
            },
    },
};
