// KL-980U-BE: analog-input PCI card.
#include "drivers/common/device/device_spec.h"
#include "drivers/zelkl980/analog_input.h"
// @ao
// @dio
// @ct
// @cali
#include "drivers/zelkl980/calibration.h"
// @fw
#include "drivers/zelkl980/firmware.h"

const std::initializer_list<DeviceSpec> driverDevices = {
    {
        .version = "4, 2, 0, 0",
        .products = {ProductKL980UBE},
        .blockSize = 25048,
        .head = {.boardId = 0x0C, .boardVersion = 0x10, .interrupt = 0x24, .baseAddresses = {0x28, 24}},
        .registerPages = 1,
        .timeBase = {.hostTime = 0x54},
        .privateRegion = kPrivateRegion,
        .modules =
            {
                part<Kl980Inputs, kInputs, kClockedInputs>,
                // @ao
                // @dio
                // @ct
                // @cali
                part<PciCaliModule, kCalibration>,
                // @fw
                part<FwModule, kFirmware>,
            },
    },
};
