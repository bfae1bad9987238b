// USB analog-output module.
#include "sim/cards/layouts.h"
#include "sim/modules/analog_output.h"
#include "sim/modules/flash.h"
#include "sim/modules/rv896_calibration.h"

namespace sim {

namespace {

// Each channel of a scan takes a tick of the clock.
double outputRate(uint32_t divider, const Memory& parameters)
{
    return 66'666'000.0 / divider / parameters.get<uint32_t>(8);
}

constexpr Range kOutputRanges[] = {{0, 0, 5}, {1, 0, 10}, {2, -5, 5}, {3, -10, 10}, {5, 0, 20}, {12, 4, 20}};

constexpr AnalogOutputModel kOutputs = {
    .channels = 4,
    .bits = 16,
    .ranges = kOutputRanges,
    .gains = 42,
    .gainSize = 1,
    .clocked =
        {
            .layout = {.size = 40,
                       .marked = true,
                       .clockSource = 12,
                       .rate = 16,
                       .divider = 36,
                       .sectionLength = 24,
                       .ringLength = 32},
            .parameters = 64,
            .scanRate = outputRate,
            .state = 108,
            .ringLength = 112,
            .userPosition = 120,
            .kernelPosition = 124,
            .wrapped = 116,
            .eventWords = 132,
        },
};

constexpr PacedFlashModel kFlash = {.address = 0x10000, .sectors = 9};

} // namespace

extern const Family rv896 = {
    .driver = "zelrv896",
    .products = {{0x83B, "RV-896"}},
    .blockSize = 156,
    .head = kUsbHead,
    .modules =
        {
            module<AnalogOutput, kOutputs>,
            module<Rv896Calibration>,
            module<PacedFlash, kFlash>,
        },
};

} // namespace sim
