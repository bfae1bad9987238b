// KL-247: multifunction PCI cards.
#include "drivers/common/device/device_spec.h"
#include "drivers/zelkl247/analog_input.h"
// @ao
#include "drivers/zelkl247/analog_output.h"
// @dio
#include "drivers/zelkl247/digital_lines.h"
// @ct
#include "drivers/zelkl247/counters.h"
// @cali
#include "drivers/zelkl247/calibration.h"
// @fw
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
                // @ao
                only<ProductKL247B, ProductKL247H>(part<BufferedAoModule, kOutputs, kClockedOutputs>),
                // @dio
                part<PciLines, kDigitalLines, kClockedPortOutput, kClockedPortInput>,
                // @ct
                part<CollectingCounters, kCounters, kMeasurement>,
                // @cali
                part<PciCaliModule, kCalibration>,
                // @fw
                part<FwModule, kFirmware>,
            },
    },
};
