// KL-247: multifunction PCI cards.
#include "drivers/common/device/device_spec.h"
#include "drivers/zelkl247/analog_input.h"
#include "drivers/zelkl247/analog_output.h"
#include "drivers/zelkl247/calibration.h"
#include "drivers/zelkl247/counters.h"
#include "drivers/zelkl247/digital_lines.h"
#include "drivers/zelkl247/firmware.h"

const std::initializer_list<DeviceSpec> driverDevices = {
    {
        .version = "4, 2, 0, 0",
        .products =
            {
                ProductKL247B,
                ProductKL247LB, // without analog output
                ProductKL247H,
            },
        .blockSize = 50172,
        .head = {.boardId = 0x0C, .boardVersion = 0x10, .interrupt = 0x24, .baseAddresses = {0x28, 24}},
        .registerPages = 1,
        .privateRegion = kPrivateRegion,
        .modules =
            {
                only<ProductKL247B, ProductKL247LB>(part<AiModule, kInputs, kClockedInputs>),
                only<ProductKL247H>(part<AiModule, kInputs, kFastClockedInputs>),
                only<ProductKL247B, ProductKL247H>(part<BufferedAoModule, kOutputs, kClockedOutputs>),
                part<PciLines, kDigitalLines, kClockedPortOutput, kClockedPortInput>,
                part<CollectingCounters, kCounters, kMeasurement>,
                part<PciCaliModule, kCalibration>,
                part<FwModule, kFirmware>,
            },
    },
};
