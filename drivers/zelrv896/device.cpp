// RV-896: USB analog-output module.
#include "drivers/common/device/device_spec.h"
// @ao
#include "drivers/zelrv896/analog_output.h"
// @dio
// @ct
// @cali
#include "drivers/zelrv896/calibration.h"
// @fw
#include "drivers/zelrv896/firmware.h"

const std::initializer_list<DeviceSpec> driverDevices = {
    {
        .version = "4, 0, 6, 0",
        .products = {ProductRV896},
        .blockSize = 156,
        .head = {.boardId = 0x0C, .boardVersion = 0x10},
        .modules =
            {
                // @ao
                part<Rv896Outputs, kOutputs, kClockedOutputs>,
                // @dio
                // @ct
                // @cali
                part<Rv896Calibration>,
                // @fw
                part<FwModule, kFirmware>,
            },
    },
};
