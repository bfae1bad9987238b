// KL-236: multifunction PCI card.
#include "drivers/common/device/device_spec.h"
#include "drivers/zelkl236/analog_input.h"
#include "drivers/zelkl236/analog_output.h"
#include "drivers/zelkl236/calibration.h"
#include "drivers/zelkl236/counters.h"
#include "drivers/zelkl236/digital_lines.h"
#include "drivers/zelkl236/firmware.h"

const std::initializer_list<DeviceSpec> driverDevices = {
    {
        .version = "4, 2, 0, 0",
        .products = {ProductKL236},
        .blockSize = 50940,
        .head = {.boardId = 0x0C, .boardVersion = 0x10, .interrupt = 0x24, .baseAddresses = {0x28, 24}},
        .registerPages = 1,
        .privateRegion = kPrivateRegion,
        .modules =
            {
                part<AiModule, kInputs, kClockedInputs>,
                part<Kl236Outputs, kOutputs, kClockedOutputs>,
                part<Kl236Lines, kDigitalLines, kClockedPortOutput, kClockedPortInput>,
                part<CollectingCounters, kCounters, kMeasurement>,
                part<PciCaliModule, kCalibration>,
                part<FwModule, kFirmware>,
            },
    },
};
