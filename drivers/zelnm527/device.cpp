// NM-527: analog-input cards with digital I/O.
#include "drivers/common/device/device_spec.h"
#include "drivers/zelnm527/analog_input.h"
#include "drivers/zelnm527/calibration.h"
#include "drivers/zelnm527/digital_lines.h"
#include "drivers/zelnm527/firmware.h"

const std::initializer_list<DeviceSpec> driverDevices = {
    {
        .version = "4, 0, 2, 2",
        .products =
            {
                ProductNM527,
                ProductNM527L,
            },
        .blockSize = 45852,
        .head = {.boardId = 0x0C, .boardVersion = 0x10, .interrupt = 0x20, .baseAddresses = {0x24, 24}},
        .registerPages = 1,
        .timeBase = kTimeBase,
        .modules =
            {
                only<ProductNM527>(part<Nm527Inputs, kInputs8, kClockedInputs>),
                only<ProductNM527L>(part<Nm527Inputs, kInputs4, kClockedInputs>),
                part<DioModule, kDigitalLines>,
                part<Nm527Calibration>,
                part<FwModule, kFirmware>,
            },
    },
};
