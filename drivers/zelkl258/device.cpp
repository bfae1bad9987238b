// KL-258-BE: PCI card with analog output, digital I/O and a counter.
#include "drivers/common/device/device_spec.h"
// @ao
#include "drivers/zelkl258/analog_output.h"
// @dio
#include "drivers/zelkl258/digital_lines.h"
// @ct
#include "drivers/zelkl258/counters.h"
// @cali
#include "drivers/zelkl258/calibration.h"
// @fw
#include "drivers/zelkl258/firmware.h"

const std::initializer_list<DeviceSpec> driverDevices = {
    {
        .version = "4, 2, 0, 1",
        .products = {ProductKL258BE},
        .blockSize = 25660,
        .head = {.boardId = 0x0C, .boardVersion = 0x10, .interrupt = 0x24, .baseAddresses = {0x28, 24}},
        .registerPages = 1,
        .privateRegion = kPrivateRegion,
        .modules =
            {
                // @ao
                part<BufferedAoModule, kOutputs, kClockedOutputs>,
                // @dio
                part<Kl258Lines, kDigitalLines, kClockedPortOutput, kClockedPortInput>,
                // @ct
                part<Kl258Counter, kCounters, kMeasurement>,
                // @cali
                part<Kl258Calibration>,
                // @fw
                part<FwModule, kFirmware>,
            },
    },
};
