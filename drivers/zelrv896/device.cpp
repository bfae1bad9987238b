// RV-896: USB analog-output module.
#include "drivers/common/device/device_spec.h"
#include "drivers/zelrv896/analog_output.h"
#include "drivers/zelrv896/calibration.h"
#include "drivers/zelrv896/firmware.h"

const std::initializer_list<DeviceSpec> driverDevices = {
    {
        .version = "4, 0, 6, 0",
        .products = {ProductRV896},
        .blockSize = 156,
        .head = {.boardId = 0x0C, .boardVersion = 0x10},
        .modules =
            {
                part<Rv896Outputs, kOutputs, kClockedOutputs>,
                part<Rv896Calibration>,
                part<FwModule, kFirmware>,
            },
    },
};
