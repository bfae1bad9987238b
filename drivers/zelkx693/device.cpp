// KX-693: analog-output cards.
#include "drivers/common/device/device_spec.h"
#include "drivers/zelkx693/analog_output.h"
#include "drivers/zelkx693/calibration.h"
#include "drivers/zelkx693/firmware.h"

const std::initializer_list<DeviceSpec> driverDevices = {
    {
        .version = "4, 0, 4, 0",
        .products =
            {
                ProductKX693,
                ProductKX693L,
            },
        .blockSize = 244,
        .head = {.boardId = 0x10, .boardVersion = 0x1C, .interrupt = 0x28, .baseAddresses = {0x2C, 24}},
        .registerPages = 1,
        .modules =
            {
                only<ProductKX693>(part<Kx693Outputs, kOutputs32>),
                only<ProductKX693L>(part<Kx693Outputs, kOutputs16>),
                part<Kx693Calibration>,
                part<FwModule, kFirmware>,
            },
    },
};
