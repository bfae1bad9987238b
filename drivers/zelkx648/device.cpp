// KX-648: analog-input card.
#include "drivers/common/device/device_spec.h"
#include "drivers/zelkx648/analog_input.h"
#include "drivers/zelkx648/calibration.h"
#include "drivers/zelkx648/firmware.h"

const std::initializer_list<DeviceSpec> driverDevices = {
    {
        .version = "4, 0, 7, 0",
        .products = {ProductKX648},
        .blockSize = 29100,
        .head = {.boardId = 0x0C, .boardVersion = 0x10, .interrupt = 0x20, .baseAddresses = {0x24, 24}},
        .registerPages = 1,
        .timeBase = kTimeBase,
        .modules =
            {
                part<Kx648Inputs, kInputs, kClockedInputs, kAutoConvert>,
                part<Kx648Calibration>,
                part<FwModule, kFirmware>,
            },
    },
};
