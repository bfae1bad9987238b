// Digital I/O cards, some with counters. The kernel driver counts their ports and counters.
#include "drivers/common/device/device_spec.h"
#include "drivers/zelkxdio/counters.h"
#include "drivers/zelkxdio/digital_lines.h"
#include "drivers/zelkxdio/firmware.h"

const std::initializer_list<DeviceSpec> driverDevices = {
    {
        .version = "4, 0, 3, 0",
        .products =
            {
                ProductKX446,
                ProductKX463,
                ProductKX474,
                ProductKX412,
                ProductKX492,
                ProductKX438,
                ProductKX459,
                ProductKX416,
            },
        .blockSize = 2736,
        .head = {.boardId = 0x10, .boardVersion = 0x1C, .interrupt = 0x2C, .baseAddresses = {0x30, 32}},
        .registerPages = 1,
        .modules =
            {
                part<Kx4xxLines>,
                {.make = makePart<KxdioCounters>, .present = KxdioCounters::arePresent},
                only<ProductKX446, ProductKX463, ProductKX492, ProductKX438, ProductKX459>(
                    part<FwModule, kFirmware>),
                only<ProductKX474, ProductKX412>(part<FwModule, kFirmwareFromZero>),
                only<ProductKX416>(part<FwModule, kSlowFirmware>),
            },
    },
};
