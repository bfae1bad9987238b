// KX-981: digital I/O and counter cards.
#include "drivers/common/device/device_spec.h"
#include "drivers/zelkx981/counters.h"
#include "drivers/zelkx981/digital_lines.h"

const std::initializer_list<DeviceSpec> driverDevices = {
    {
        .version = "4, 0, 1, 0",
        .products = {ProductKX981, ProductKX981_837, ProductKX981_838},
        .blockSize = 484,
        .head = {.boardId = 0x14, .boardVersion = 0x20, .interrupt = 0x2C, .baseAddresses = {0x30, 32}},
        .registerPages = 1,
        .privateRegion = writeOnlyRegion(0x1000, true),
        .modules =
            {
                part<Kx981Lines>,
                part<FirstGenerationCounters, kCounters>,
            },
    },
};
