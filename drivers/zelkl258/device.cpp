// KL-258-BE: PCI card with analog output, digital I/O and a counter.
#include "drivers/common/device/device_spec.h"
#include "drivers/zelkl258/analog_output.h"
#include "drivers/zelkl258/calibration.h"
#include "drivers/zelkl258/counters.h"
#include "drivers/zelkl258/digital_lines.h"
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
                part<BufferedAoModule, kOutputs, kClockedOutputs>,
                part<Kl258Lines, kDigitalLines, kClockedPortOutput, kClockedPortInput>,
                part<Kl258Counter, kCounters, kMeasurement>,
                part<Kl258Calibration>,
                part<FwModule, kFirmware>,
            },
    },
};
