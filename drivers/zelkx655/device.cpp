// KX-655 and QD-655: multifunction cards of the first generation.
#include "drivers/common/device/device_spec.h"
#include "drivers/zelkx655/analog_input.h"
// @ao
#include "drivers/zelkx655/analog_output.h"
// @dio
#include "drivers/zelkx655/digital_lines.h"
// @ct
#include "drivers/zelkx655/counters.h"
// @cali
#include "drivers/zelkx655/calibration.h"
// @fw
#include "drivers/zelkx655/firmware.h"

const std::initializer_list<DeviceSpec> driverDevices = {
    {
        .version = "4, 0, 9, 0",
        .products =
            {
                ProductKX655,
                ProductQD655,
                ProductQD655B,
            },
        .blockSize = 1056,
        .head = {.boardId = 0x10, .boardVersion = 0x1C, .interrupt = 0x28, .baseAddresses = {0x2C, 32}},
        .registerPages = 2,
        .modules =
            {
                part<Kx655Inputs, kInputs, kClockedInputs, kAutoConvert>,
                // @ao
                part<Kx655Outputs, kOutputs, kClockedOutputs>,
                // @dio
                part<FirstGenerationLines, kDigitalLines>,
                // @ct
                part<MultifunctionCounters, kCounters>,
                // @cali
                part<Kx655Calibration>,
                // @fw
                part<FwModule, kFirmware>,
            },
    },
};
