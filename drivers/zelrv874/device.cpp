// RV-874: USB analog-input module.
#include "drivers/common/device/device_spec.h"
#include "drivers/zelrv874/analog_input.h"
#include "drivers/zelrv874/calibration.h"
#include "drivers/zelrv874/firmware.h"

const std::initializer_list<DeviceSpec> driverDevices = {
    {
        .version = "4, 0, 5, 0",
        .products = {ProductRV874},
        .blockSize = 272,
        .head = {.boardId = 0x10, .boardVersion = 0x18},
        .ownSettings =
            {
                {0x48, 28}, // clock and channels of the automatic conversion
            },
        .modules =
            {
                part<Rv874Inputs, kInputs, kClockedInputs, kAutoConvert>,
                part<Rv874Calibration>,
                part<FwModule, kFirmware>,
            },
    },
};
