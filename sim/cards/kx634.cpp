// Analog-input card for vibration sensors.
#include "sim/card.h"
#include "sim/cards/layouts.h"
#include "sim/cards/ranges.h"
#include "sim/modules/analog_input.h"
#include "sim/modules/digital_lines.h"
#include "sim/modules/flash.h"
#include "sim/modules/two_point_calibration.h"

namespace sim {

namespace {

// A synthesizer of 75 MHz and 28 bits, then two dividers.
double scanRate(const Memory& parameters, const Card&)
{
    const double divider = double(parameters.get<uint32_t>(28)) * parameters.get<uint32_t>(32);
    return parameters.get<uint32_t>(36) * 75e6 / (1 << 28) / divider;
}

void powerUp(Card& card)
{
    constexpr uint32_t kSensorFaults = 0x190;
    card.registers.onRead(kSensorFaults, [&card] {
        return card.module<AnalogInput>()->shortedSensors | card.module<AnalogInput>()->openSensors << 8;
    });
}

constexpr AnalogInputModel kInputs = {
    .channels = 8,
    .ranges = kBipolarRanges,
    .settings = {88, 96, 104, 0, 0, 112},
    .firstConnection = ConnectionDifferential,
    .channelCount = 184,
    .sampleBits = 24,
    .sampleShift = 8,
    .calibration = {.offset = 120},
    .latest = {.offset = 0x154, .step = 8},
    .clocked =
        {
            .layout = kVibrationParameters,
            .parameters = 412,
            .scanRate = scanRate,
            .state = 552,
            .ringLength = 556,
            .overrun = 580,
            .holdOpenRecords = 564,
            .unit = 572,
            .recordCount = 592,
            .firstRecord = 596,
            .lastRecord = 600,
            .record = vibrationRecords(608, 0x10),
        },
};

constexpr DigitalLinesModel kLines = {
    .inputs = {1, 0x258, 0x01},
    .outputs = {1, 0x2D8, 0x03},
    .outputCopy = 21098,
    .filterMasks = {21096, 1},
    .blockTime = {.code = {21092, 4}, .start = 6},
    .rising = {21099, 1},
    .falling = {21100, 1},
    .events = {.words = 21120, .rows = {{EvtDiintChannel000}}, .snapshots = 21103, .recordSize = 1},
};

// A channel takes the source only while its control word has the calibration input on.
bool feeds(const Memory& registers, uint32_t channel)
{
    constexpr Bits kCalibrationInput = {0x150, 9, 1, 8};
    return (registers.get<uint16_t>(0x42) >> channel & kCalibrationInput.in(registers, channel)) != 0;
}

constexpr TwoPointModel kCalibration = {
    .port = kSeparateTrimPort,
    .gainSelect = {0x150, 4, 2, 8},
    .source = {0x41},
    .routing = {0x42, 0, 16},
    .feeds = feeds,
    .references = {10, 5, 2, 1},
    .referenceTrims = 0x10,
    .referenceShift = 16,
};

} // namespace

extern const Family kx634 = {
    .driver = "zelkx634",
    .products = {{0x83D, "KX-634"}},
    .blockSize = 21128,
    .head = kInputCardHead,
    .registerPages = 1,
    .time = {.ticksPerSecond = 100e6, .counter = 0xD0, .originTicks = 72, .originTime = 80},
    .eventWords = 21104,
    .events = kInputEvents,
    .modules =
        {
            module<AnalogInput, kInputs>,
            module<DigitalLines, kLines>,
            module<TwoPointCalibration, kCalibration>,
            module<CardFlash, kCodeFirstFlash>,
        },
    .powerUp = powerUp,
};

} // namespace sim
