// Simultaneous analog-input cards.
#include "sim/cards/layouts.h"
#include "sim/modules/analog_input.h"
#include "sim/modules/flash.h"
#include "sim/modules/two_point_calibration.h"

namespace sim {

namespace {

constexpr Range kRanges[] = {
    {0, -5, 5, -5, 5},      {4, -10, 10, -10, 10}, {5, -12.5, 12.5, -10, 10}, {6, -20, 20, -10, 10, false},
    {16, -20, 20, -20, 20}, // mA
};

constexpr AnalogInputModel kInputs = {
    .channels = 16,
    .ranges = kRanges,
    .settings = {0x5C, 0x6C, 0, 0, 0x7C},
    .firstConnection = ConnectionDifferential,
    .channelCount = 0x10C,
    .sampleBits = 18,
    .sampleShift = 14,
    .calibration = {.offset = 0x8C},
    .latest = {.offset = 0x184},
    .clocked =
        {
            .layout = {.size = 124,
                       .start = 0,
                       .count = 4,
                       .mask = 8,
                       .clockSource = 12,
                       .rate = 16,
                       .sectionLength = 28,
                       .sectionCount = 32,
                       .cycles = 36,
                       .ringLength = 40},
            .parameters = 0x110,
            .divider = {.timeBase = 40e6, .word = 24},
            .driverRing = true,
            .state = 0x190,
            .ringLength = 0x194,
            .overrun = 0x1A4,
            .holdOpenRecords = 0x19C,
            .unit = 0x1A0,
            .recordCount = 0x1B8,
            .firstRecord = 0x1C0,
            .lastRecord = 0x1C4,
            .record = {.table = 0x1C8,
                       .size = 36,
                       .timeStamp = true,
                       .flags = 7,
                       .closed = 0x02,
                       .offset = 16,
                       .written = 20,
                       .read = 28},
        },
};

// A reference goes to the channel that the channel register names, unless it goes to the test points.
bool feeds(const Memory& registers, uint32_t channel)
{
    return registers.get<uint8_t>(0x41) < 4 && registers.get<uint16_t>(0x42) == 0 &&
           registers.get<uint32_t>(0x180) == channel;
}

constexpr TwoPointModel kCalibration = {
    .port = sharedTrimPort(32),
    .gainSelect = {0x1C4, 0, 8, 16},
    .source = {0x41},
    .sourceAtRest = 4,
    .routing = {0x42, 0, 16},
    .feeds = feeds,
    .references = {10, 5, -10, -5},
    .referenceTrims = 0,
    .firstCode = 0x10,
};

} // namespace

extern const Family kx606 = {
    .driver = "zelkx606",
    .products =
        {
            {0x866, "KX-606-A"},
            {0x867, "KX-606L-A", 8},
        },
    .blockSize = 37344,
    .head = kPciHead,
    .registerPages = 1,
    .time = {.ticksPerSecond = 100e6, .counter = 0xC0, .originTicks = 0x4C, .originTime = 0x54},
    .eventWords = 0x91CC,
    .events = kInputEvents,
    .modules =
        {
            module<AnalogInput, kInputs>,
            module<TwoPointCalibration, kCalibration>,
            module<CardFlash, kPlainFlash>,
        },
};

} // namespace sim
