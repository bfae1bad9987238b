// KX-970: digitizer cards.
#include "drivers/common/device/device_spec.h"
#include "drivers/zelkx970/analog_input.h"
#include "drivers/zelkx970/counters.h"

const std::initializer_list<DeviceSpec> driverDevices = {
    {
        .version = "4, 0, 6, 0",
        .products =
            {
                ProductKX970, ProductKX970_81E,
                ProductKX970_82A, // with a counter
            },
        .blockSize = 2884392,
        .head = {.boardId = 0x0C, .boardVersion = 0x18, .interrupt = 0x28, .baseAddresses = {0xE0, 24}},
        .registerPages = 1,
        .registerBaseAt = 0xE8,
        .timeBase = kTimeBase,
        .privateRegion = {.capacity = 124}, // takes nothing
        .modules =
            {
                part<Kx970Inputs, kInputs, kClockedInputs>,
                only<ProductKX970_82A>(part<Kx970Counter, kCounters>),
            },
    },
};
