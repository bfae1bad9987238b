// KX-621: analog-input cards with a converter for each channel.
#include "drivers/common/device/device_spec.h"
#include "drivers/zelkx621/analog_input.h"
#include "drivers/zelkx621/calibration.h"
#include "drivers/zelkx621/digital_lines.h"
#include "drivers/zelkx621/firmware.h"

const std::initializer_list<DeviceSpec> driverDevices = {
    {
        .version = "4, 0, 8, 0",
        .products =
            {
                ProductKX621,
                ProductKX621L,
            },
        .blockSize = 20912,
        .head = {.boardId = 0x10, .boardVersion = 0x1C, .interrupt = 0x28, .baseAddresses = {0x2C, 32}},
        .registerPages = 1,
        .timeBase = kTimeBase,
        .modules =
            {
                only<ProductKX621>(part<Kx621Inputs, kInputs8, kClockedInputs, kSynthesizer>),
                only<ProductKX621L>(part<Kx621Inputs, kInputs4, kClockedInputs, kSynthesizer>),
                part<DioModule, kDigitalLines>,
                part<Kx621Calibration>,
                part<FwModule, kFirmware>,
            },
    },
};
