// Analog-input card with 32 channels.
#include "sim/cards/layouts.h"
#include "sim/modules/analog_input.h"
#include "sim/modules/flash.h"
#include "sim/modules/two_point_calibration.h"

namespace sim {

namespace {

constexpr Range kRanges[] = {
    {0, -10, 10},    {1, -5, 5},      {2, -2, 2},
    {3, -1, 1},      {0x80, -20, 20}, // 0 to 20 mA and 4 to 20 mA: 2 mA for each volt of the widest range
    {0x81, -20, 20},
};

// Until a driver gives it a divider, the automatic conversion runs as the kernel driver has left it.
bool converts(const Memory& registers, uint32_t channel)
{
    const bool started =
        registers.get<uint32_t>(0x060) == 4 && (registers.get<uint32_t>(0x138) & 0x3F00) != 0;
    return registers.get<uint32_t>(0x144) == 0 ||
           (started && (registers.get<uint32_t>(0x150 + 8 * channel) & 1) != 0);
}

constexpr AnalogInputModel kInputs = {
    .channels = 32,
    .pairs = true,
    .ranges = kRanges,
    .settings = {88, 120},
    .channelCount = 152,
    .sampleBits = 18,
    .sampleShift = 14,
    .calibration = {.offset = 156, .byGain = true},
    .latest = {.offset = 0x154, .step = 8, .converts = converts},
    .clocked =
        {
            .layout = pciParameters(128, false),
            .parameters = 212,
            .divider = {.timeBase = 100e6, .word = 28, .shared = true},
            .state = 344,
            .ringLength = 348,
            .overrun = 372,
            .holdOpenRecords = 356,
            .unit = 364,
            .recordCount = 388,
            .firstRecord = 392,
            .lastRecord = 396,
            .record = stampedRecords(404, 0x08),
        },
};

constexpr TwoPointModel kCalibration = {
    .port = kSeparateTrimPort,
    .gainSelect = {0x150, 4, 2, 8},
    .source = {0x41},
    .routing = {0x42, 0, 16},
    .feeds = [](const Memory& registers, uint32_t) { return registers.get<uint16_t>(0x42) == 1; },
    .references = {10, 5, 2, 1},
    .referenceTrims = 8,
};

} // namespace

extern const Family kx648 = {
    .driver = "zelkx648",
    .products = {{0x83F, "KX-648"}},
    .blockSize = 29100,
    .head = kInputCardHead,
    .registerPages = 1,
    .time = {.ticksPerSecond = 100e6, .counter = 0xD0, .originTicks = 72, .originTime = 80},
    .eventWords = 29080,
    .events = kInputEvents,
    .modules =
        {
            module<AnalogInput, kInputs>,
            module<TwoPointCalibration, kCalibration>,
            module<CardFlash, kCodeFirstFlash>,
        },
};

} // namespace sim
