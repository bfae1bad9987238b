// KL-980U-BE: analog-input PCI card.
#include "drivers/common/device/device_spec.h"
#include "drivers/zelkl980/analog_input.h"
#include "drivers/zelkl980/calibration.h"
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
                part<PciCaliModule, kCalibration>,
                part<FwModule, kFirmware>,
            },
    },
};
