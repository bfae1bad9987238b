// Analog-output cards.
#include "sim/card.h"
#include "sim/family.h"
#include "sim/modules/analog_output.h"
#include "sim/modules/flash.h"
#include "sim/modules/kx693_calibration.h"

namespace sim {

namespace {

// Calibrated at 0 and at the upper end
constexpr Range kOutputRanges[] = {{1, -10, 10}, {33, 0, 20}, {34, 0, 20}};

constexpr AnalogOutputModel outputs(uint32_t channels)
{
    return {
        .channels = channels,
        .bits = 16,
        .shift = 16,
        .registers = {.first = 0x154, .step = 8, .upperHalf = true, .load = 0x254},
        .ranges = kOutputRanges,
        .gains = 80,
        .gainSize = 1,
        .calibration = 112,
    };
}
constexpr AnalogOutputModel kOutputs32 = outputs(32);
constexpr AnalogOutputModel kOutputs16 = outputs(16);

} // namespace

extern const Family kx693 = {
    .driver = "zelkx693",
    .products =
        {
            {0x83E, "KX-693"},
            {0x842, "KX-693L"},
        },
    .blockSize = 244,
    .head = {.boardId = 0x10,
             .boardVersion = 0x1C,
             .firmwareVersion = 0x20,
             .interrupt = 0x28,
             .baseAddresses = {0x2C, 24}},
    .registerPages = 1,
    .modules =
        {
            only<module<AnalogOutput, kOutputs32>, ProductKX693>,
            only<module<AnalogOutput, kOutputs16>, ProductKX693L>,
            module<Kx693Calibration>,
            module<CardFlash, kCodeFirstFlash>,
        },
};

} // namespace sim
