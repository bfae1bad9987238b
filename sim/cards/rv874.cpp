// USB analog-input module.
#include "sim/card.h"
#include "sim/cards/layouts.h"
#include "sim/modules/analog_input.h"
#include "sim/modules/flash.h"
#include "sim/modules/rv874_calibration.h"

namespace sim {

namespace {

constexpr Range kRanges[] = {{0, -10, 10}, {1, -20, 20}}; // volts, and 0 to 20 mA

constexpr AnalogInputModel kInputs = {
    .channels = 8,
    .ranges = kRanges,
    .settings = {52, 60},
    .firstConnection = ConnectionDifferential,
    .channelCount = 68,
    .sampleBits = 16,
    .clocked =
        {
            .layout = {.size = 48,
                       .start = 4,
                       .count = 8,
                       .mask = 12,
                       .clockSource = 16,
                       .rate = 20,
                       .sectionLength = 32,
                       .sectionCount = 36,
                       .cycles = 40,
                       .oneRecord = true,
                       .ringLength = 44},
            .parameters = 104,
            .divider = {.timeBase = 40e6, .word = 28, .lessOne = false, .shared = true},
            .state = 156,
            .ringLength = 164,
            .overrun = 196,
            .writePosition = 184,
            .readPosition = 188,
            .wrapped = 192,
            .startTicks = 204,
            .startSeconds = 212,
        },
};

constexpr PacedFlashModel kFlash = {.address = 0x10000, .sectors = 9};

} // namespace

extern const Family rv874 = {
    .driver = "zelrv874",
    .products = {{0x835, "RV-874"}},
    .blockSize = 272,
    .head = {.boardId = 0x10, .boardVersion = 0x18, .firmwareVersion = 0x1C},
    .time = {.ticksPerSecond = 66666666, .originTicks = 36, .originTime = 44},
    .eventWords = 256,
    .events = kInputEvents,
    .modules =
        {
            module<AnalogInput, kInputs>,
            module<Rv874Calibration>,
            module<PacedFlash, kFlash>,
        },
};

} // namespace sim
