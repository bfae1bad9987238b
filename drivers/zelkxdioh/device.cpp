// Digital I/O cards with an interrupt for each channel.
#include "drivers/common/device/device_spec.h"
#include "drivers/zelkxdioh/digital_lines.h"
#include "drivers/zelkxdioh/firmware.h"

const std::initializer_list<DeviceSpec> driverDevices = {
    {
        .version = "4, 0, 6, 0",
        .products =
            {
                ProductKX412H,
                ProductKX474H,
                ProductKX403H,
                ProductKX405H,
                ProductKX487DIO,
                ProductKX487DI,
                ProductKX487DO,
                ProductKX425UH,
                ProductKX425U,
                ProductKX409AH,
                ProductKX409DH,
            },
        .blockSize = 3108,
        .head = {.boardId = 0x10, .boardVersion = 0x1C, .interrupt = 0x2C, .baseAddresses = {0x30, 32}},
        .registerPages = 1,
        .privateRegion = writeOnlyRegion(0x1000),
        .modules =
            {
                part<Kx4xxHLines>,
                only<ProductKX412H, ProductKX474H>(part<FwModule, kFirmware>),
                only<ProductKX403H, ProductKX405H, ProductKX487DIO, ProductKX487DI, ProductKX487DO,
                     ProductKX425UH, ProductKX425U, ProductKX409AH, ProductKX409DH>(
                    part<FwModule, kSlowFirmware>),
            },
    },
};
