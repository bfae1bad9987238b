// KX-679 and QD-679: multifunction cards of the first generation.
#include "drivers/common/device/device_spec.h"
#include "drivers/zelkx679/analog_input.h"
#include "drivers/zelkx679/analog_output.h"
#include "drivers/zelkx679/calibration.h"
#include "drivers/zelkx679/counters.h"
#include "drivers/zelkx679/digital_lines.h"
#include "drivers/zelkx679/firmware.h"

const std::initializer_list<DeviceSpec> driverDevices = {
    {
        .version = "4, 0, 8, 0",
        .products =
            {
                ProductKX679, ProductKX679H, ProductQD679,
                ProductQD679_845, // of the second build
            },
        .blockSize = 1076,
        .head = {.boardId = 0x14, .boardVersion = 0x20, .interrupt = 0x2C, .baseAddresses = {0x30, 32}},
        .registerPages = 2,
        .modules =
            {
                only<ProductKX679>(part<Kx679Inputs, kInputs, kSlowClockedInputs, kAutoConvert>),
                only<ProductKX679H, ProductQD679, ProductQD679_845>(
                    part<Kx679Inputs, kInputs, kClockedInputs, kAutoConvert>),
                part<Kx679Outputs, kOutputs, kClockedOutputs>,
                part<FirstGenerationLines, kDigitalLines>,
                part<MultifunctionCounters, kCounters>,
                part<Kx679Calibration>,
                part<FwModule, kFirmware>,
            },
    },
};
