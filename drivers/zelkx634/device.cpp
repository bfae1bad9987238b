// KX-634: analog-input card for sound and vibration.
#include "drivers/common/device/device_spec.h"
#include "drivers/zelkx634/analog_input.h"
#include "drivers/zelkx634/calibration.h"
#include "drivers/zelkx634/digital_lines.h"
#include "drivers/zelkx634/firmware.h"

const std::initializer_list<DeviceSpec> driverDevices = {
    {
        .version = "4, 0, 3, 0",
        .products = {ProductKX634},
        .blockSize = 21128,
        .head = {.boardId = 0x0C, .boardVersion = 0x10, .interrupt = 0x20, .baseAddresses = {0x24, 24}},
        .registerPages = 1,
        .timeBase = kTimeBase,
        .modules =
            {
                part<Kx634Inputs, kInputs, kClockedInputs, kSynthesizer>,
                part<DioModule, kDigitalLines>,
                part<Kx634Calibration>,
                part<FwModule, kFirmware>,
            },
    },
};
