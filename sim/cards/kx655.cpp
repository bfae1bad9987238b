// Multifunction cards of the first generation, 12 bits.
#include "sim/cards/first_generation.h"

namespace sim {

namespace {

constexpr AnalogInputModel kInputs = {
    .channels = 16,
    .pairs = true,
    .ranges = kPciExpressRanges,
    .settings = {0x64, 0x74},
    .channelCount = 0x84,
    .sampleBits = 12,
    .sampleShift = 20,
    .latest = {.offset = 0x1000, .converts = pacerConverts<0x100>},
    .clocked =
        {
            .layout = firstGenerationParameters(0),
            .parameters = 0xA0,
            .divider = {.timeBase = 100e6, .word = 0x28, .shared = true},
            .state = 0x134,
            .ringLength = 0x140,
            .overrun = 0x160,
            .unit = 0x148,
            .anyCount = 0x144,
            .writePosition = 0x154,
            .readPosition = 0x158,
            .wrapped = 0x15C,
            .startTime = 0x16C,
        },
};

constexpr AnalogOutputModel kOutputs = firstGenerationOutputs(12, 0x200, 0x180, 124, 0x3D8);

constexpr DigitalLinesModel kLines = firstGenerationLines(3, 0x25C, 0x3C4 + 10 * 4);
constexpr DigitalLinesModel kFixedLines = firstGenerationLines(2, 0x25C, 0x3C4 + 10 * 4);

constexpr CounterModel kCounters = multifunctionCounters(0x2C4, 0x410);

constexpr uint32_t kSelectors[] = {3, 0, 1, 0, 2, 0, 0, 0, 0, 5, 7, 4, 6};
constexpr FirstGenerationCalibrationModel kCalibration = {.reference = 5, .selectors = kSelectors};

} // namespace

extern const Family kx655 = {
    .driver = "zelkx655",
    .products =
        {
            {0x8B4, "KX-655"},
            {0x81B, "QD-655"},
            {0x847, "QD-655B"},
        },
    .blockSize = 1056,
    .head = kFirstGenerationHead,
    .registerPages = 2,
    .eventWords = 0x3C4,
    .events = kFirstGenerationEvents,
    .modules =
        {
            module<AnalogInput, kInputs>,
            module<AnalogOutput, kOutputs>,
            only<module<DigitalLines, kLines>, ProductKX655, ProductQD655>,
            only<module<DigitalLines, kFixedLines>, ProductQD655B>,
            module<Counters, kCounters>,
            module<FirstGenerationCalibration, kCalibration>,
            module<CardFlash, kFirstGenerationFlash>,
        },
};

} // namespace sim
