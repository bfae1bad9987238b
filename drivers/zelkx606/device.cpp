// KX-606-A: analog-input cards.
#include "drivers/common/device/device_spec.h"
#include "drivers/zelkx606/analog_input.h"
#include "drivers/zelkx606/calibration.h"
#include "drivers/zelkx606/firmware.h"

const std::initializer_list<DeviceSpec> driverDevices = {
    {
        .version = "4, 0, 2, 0",
        .products =
            {
                ProductKX606A,
                ProductKX606LA,
            },
        .blockSize = 37344,
        .head = {.boardId = 0x0C, .boardVersion = 0x10, .interrupt = 0x24, .baseAddresses = {0x28, 24}},
        .registerPages = 1,
        .timeBase = kTimeBase,
        .privateRegion = {.capacity = 128,
                          .address = 0x7FF000,
                          .patience = {.looks = 5000, .milliseconds = 1}},
        .modules =
            {
                only<ProductKX606A>(part<Kx606Inputs, kInputs16, kClockedInputs>),
                only<ProductKX606LA>(part<Kx606Inputs, kInputs8, kClockedInputs>),
                part<Kx606Calibration>,
                part<FwModule, kFirmware>,
            },
    },
};
