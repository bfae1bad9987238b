// RV-302 and RV-318: USB multifunction modules.
#include "drivers/common/device/device_spec.h"
#include "drivers/zelrv302/analog_input.h"
#include "drivers/zelrv302/analog_output.h"
#include "drivers/zelrv302/calibration.h"
#include "drivers/zelrv302/counters.h"
#include "drivers/zelrv302/digital_lines.h"
#include "drivers/zelrv302/firmware.h"

const std::initializer_list<DeviceSpec> driverDevices = {
    {
        .version = "4, 2, 0, 0",
        .products =
            {
                ProductRV302,
                ProductRV318,
            },
        .blockSize = 24956,
        .head = {.boardId = 0x0C, .boardVersion = 0x10, .versionOfBytes = true},
        .boardIdWritable = true,
        .ownSettings =
            {
                {0x60B0, 1}, // digital inputs read inverted
                {0x611C, 1}, // a byte per port, which is only carried over
            },
        .modules =
            {
                only<ProductRV302>(part<Rv302Inputs, kInputs302, kClockedInputs302>),
                only<ProductRV318>(part<Rv302Inputs, kInputs318, kClockedInputs318>),
                only<ProductRV302>(part<AoModule, kOutputs302>),
                only<ProductRV318>(part<AoModule, kOutputs318>),
                part<DioModule, kDigitalLines>,
                part<Rv302Counters, kCounters>,
                only<ProductRV302>(part<Rv302Calibration, kCalibration302>),
                only<ProductRV318>(part<Rv302Calibration, kCalibration318>),
                part<FwModule, kFirmware>,
            },
    },
};
