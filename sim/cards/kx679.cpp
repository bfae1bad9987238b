// Multifunction cards of the first generation.
#include "sim/cards/first_generation.h"

namespace sim {

namespace {

constexpr AnalogInputModel kInputs = {
    .channels = 16,
    .pairs = true,
    .ranges = kPciExpressRanges,
    .settings = {0x78, 0x88},
    .channelCount = 0x98,
    .sampleBits = 16,
    .sampleShift = 16,
    .latest = {.offset = 0x1000, .converts = pacerConverts<0x130>},
    .clocked =
        {
            .layout = firstGenerationParameters(-1),
            .parameters = 0xB4,
            .divider = {.timeBase = 100e6, .word = 0x28, .shared = true},
            .state = 0x148,
            .ringLength = 0x150,
            .overrun = 0x170,
            .writePosition = 0x164,
            .readPosition = 0x168,
            .wrapped = 0x16C,
            .startTime = 0x17C,
        },
};

constexpr AnalogOutputModel kOutputs = firstGenerationOutputs(16, 0x230, 0x190, 128, 0x3EC);

constexpr DigitalLinesModel kLines = firstGenerationLines(3, 0x270, 0x3D8 + 10 * 4);
constexpr DigitalLinesModel kFixedLines = firstGenerationLines(2, 0x270, 0x3D8 + 10 * 4);

constexpr CounterModel kCounters = multifunctionCounters(0x2D8, 0x424);

constexpr FirstGenerationCalibrationModel kCalibration = {.reference = 10, .gainsByRange = true};

} // namespace

extern const Family kx679 = {
    .driver = "zelkx679",
    .products =
        {
            {0x812, "KX-679"},
            {0x814, "KX-679H"},
            {0x822, "QD-679"},
            {0x845, "QD-679"},
        },
    .blockSize = 1076,
    .head = {.boardId = 0x14,
             .boardVersion = 0x20,
             .firmwareVersion = 0x24,
             .interrupt = 0x2C,
             .baseAddresses = {0x30, 32}},
    .registerPages = 2,
    .eventWords = 0x3D8,
    .events = kFirstGenerationEvents,
    .modules =
        {
            module<AnalogInput, kInputs>,
            module<AnalogOutput, kOutputs>,
            only<module<DigitalLines, kLines>, ProductKX679, ProductKX679H, ProductQD679>,
            only<module<DigitalLines, kFixedLines>, ProductQD679_845>,
            module<Counters, kCounters>,
            module<FirstGenerationCalibration, kCalibration>,
            module<CardFlash, kFirstGenerationFlash>,
        },
};

} // namespace sim
