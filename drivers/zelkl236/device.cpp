// KL-236: multifunction PCI card.
#include "drivers/common/device/device_spec.h"
#include "drivers/zelkl236/analog_input.h"
// @ao
#include "drivers/zelkl236/analog_output.h"
// @dio
#include "drivers/zelkl236/digital_lines.h"
// @ct
#include "drivers/zelkl236/counters.h"
// @cali
#include "drivers/zelkl236/calibration.h"
// @fw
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
                // @ao
                part<BufferedAoModule, kOutputs, kClockedOutputs>,
                // @dio
                part<Kl236Lines, kDigitalLines, kClockedPortOutput, kClockedPortInput>,
                // @ct
                part<CollectingCounters, kCounters, kMeasurement>,
                // @cali
                part<PciCaliModule, kCalibration>,
                // @fw
                part<FwModule, kFirmware>,
            },
    },
};
