// KX-655 and QD-655: multifunction cards of the first generation.
#include "drivers/common/device/device_spec.h"
#include "drivers/zelkx655/analog_input.h"
#include "drivers/zelkx655/analog_output.h"
#include "drivers/zelkx655/calibration.h"
#include "drivers/zelkx655/counters.h"
#include "drivers/zelkx655/digital_lines.h"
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
                part<Kx655Outputs, kOutputs, kClockedOutputs>,
                part<FirstGenerationLines, kDigitalLines>,
                part<MultifunctionCounters, kCounters>,
                part<Kx655Calibration>,
                part<FwModule, kFirmware>,
            },
    },
};
