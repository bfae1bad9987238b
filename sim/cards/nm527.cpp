// Fast simultaneous analog-input cards.
#include "sim/cards/layouts.h"
#include "sim/modules/analog_input.h"
#include "sim/modules/digital_lines.h"
#include "sim/modules/flash.h"
#include "sim/modules/two_point_calibration.h"

namespace sim {

namespace {

constexpr Range kRanges[] = {{0, -5, 5}, {1, -2.5, 2.5}, {2, -1, 1}, {3, -0.5, 0.5}};

constexpr AnalogInputModel kInputs = {
    .channels = 8,
    .ranges = kRanges,
    .settings = {0x58, 0x60},
    .firstConnection = ConnectionDifferential,
    .channelCount = 0xA8,
    .sampleSize = 2,
    .sampleBits = 14,
    .sampleShift = 2,
    .calibration = {.offset = 0x68},
    .latest = {.offset = 0x154, .step = 8, .shift = 16},
    .clocked =
        {
            .layout = {.size = 132,
                       .mark = 0x00,
                       .start = 0x04,
                       .count = 0x08,
                       .mask = 0x0C,
                       .clockSource = 0x10,
                       .rate = 0x14,
                       .sectionLength = 0x20,
                       .sectionCount = 0x28,
                       .cycles = 0x2C,
                       .ringLength = 0x30},
            .parameters = 0xAC,
            .divider = {.timeBase = 20e6, .word = 0x1C},
            .driverRing = true,
            .state = 0x134,
            .ringLength = 0x138,
            .overrun = 0x150,
            .holdOpenRecords = 0x140,
            .unit = 0x14C,
            .recordCount = 0x160,
            .firstRecord = 0x164,
            .lastRecord = 0x168,
            .record = {.table = 0x174,
                       .size = 44,
                       .timeStamp = true,
                       .flags = 7,
                       .closed = 0x08,
                       .offset = 20,
                       .written = 28,
                       .read = 36},
        },
};

constexpr DigitalLinesModel kLines = {
    .inputs = {4, 0x354},
    .outputs = {4, 0x454},
    .outputCopy = 0xB180,
    .directions = {0xB178, 4},
    .filterMasks = {0xB188, 4},
    .blockTime = {.code = {0xB184, 4}, .count = 4},
    .rising = {0xB18C, 4},
    .falling = {0xB190, 4},
    .patternMasks = {0xB270, 4},
    .patternValues = {0xB274, 4},
    .events = {.words = 0xB278 + 4 * 4,
               .rows = {{EvtDiintChannel000, 32}, {EvtDiPmintPort000, 4}},
               .snapshots = 0xB196,
               .recordSize = 6},
};

constexpr TwoPointModel kCalibration = {
    .port = kSeparateTrimPort,
    .gainSelect = {0x150, 4, 2, 8},
    .source = {0x40, 8, 3},
    .routing = {0x42},
    .references = {5, 2.5, 1, 0.5},
    .referenceTrims = 0x10,
};

constexpr CardFlashModel kFlash = {.address = 0x400000, .handshake = Handshake::AddressFirst};

} // namespace

extern const Family nm527 = {
    .driver = "zelnm527",
    .products =
        {
            {0x851, "NM-527"},
            {0x858, "NM-527L", 4},
        },
    .blockSize = 45852,
    .head = kInputCardHead,
    .registerPages = 1,
    .time = {.ticksPerSecond = 100e6, .counter = 0xD0, .originTicks = 0x48, .originTime = 0x50},
    .eventWords = 0xB278,
    .events = kInputEvents,
    .modules =
        {
            module<AnalogInput, kInputs>,
            module<DigitalLines, kLines>,
            module<TwoPointCalibration, kCalibration>,
            module<CardFlash, kFlash>,
        },
};

} // namespace sim
