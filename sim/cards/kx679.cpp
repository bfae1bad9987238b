// Multifunction cards of the first generation.
#include "sim/card.h"
#include "sim/cards/counter_layouts.h"
#include "sim/cards/layouts.h"
#include "sim/cards/output_ranges.h"
#include "sim/cards/ranges.h"
#include "sim/family.h"
#include "sim/modules/analog_input.h"
#include "sim/modules/analog_output.h"
#include "sim/modules/digital_lines.h"
#include "sim/modules/first_generation_calibration.h"
#include "sim/modules/flash.h"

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

constexpr AnalogOutputModel kOutputs = {
    .channels = 2,
    .bits = 16,
    .shift = 16,
    .registers = {.first = 0x274, .load = 0x230},
    .ranges = kCardOutputRanges,
    .gains = 0x190,
    .gainSize = 4,
    .references = 0x198,
    .clocked =
        {
            .layout = {.size = 128,
                       .clockSource = 12,
                       .rate = 20,
                       .divider = 28,
                       .sectionLength = 32,
                       .ringLength = 40,
                       .triggers = {48, 88}},
            .parameters = 0x1D8,
            .scanRate = countingDown<100'000'000>,
            .state = 0x1BC,
            .ringLength = 0x1C4,
            .userPosition = 0x1C8,
            .kernelPosition = 0x1CC,
            .wrapped = 0x1D0,
            .eventWords = 0x3EC,
        },
};

// Three ports of either direction, or two input ports and an output port.
constexpr DigitalLinesModel digitalLines(uint32_t inputs)
{
    const bool fixed = inputs == 2;
    return {
        .inputs = {inputs, 0x300},
        .outputs = {.count = fixed ? 1u : 3u, .registers = 0x300, .first = fixed ? 2u : 0u},
        .outputCopy = 0x279,
        .directions = {0x273, fixed ? 0u : 3u},
        .openStates = {0x270, 3},
        .filterMasks = {0x282, inputs},
        .blockTime = {.code = {0x288, 4}, .count = inputs, .start = 1},
        .edgeCodes = {0x27F, inputs},
        .changeMasks = {0x2B9, inputs},
        .patternMasks = {0x2BC, inputs},
        .patternValues = {0x2BF, inputs},
        .events = {.words = 0x3D8 + 10 * 4, .portsInTurn = 3, .snapshots = 0x28E, .recordSize = 5},
    };
}

constexpr DigitalLinesModel kLines = digitalLines(3);
constexpr DigitalLinesModel kFixedLines = digitalLines(2);

constexpr CounterModel kCounters = multifunctionCounters(0x2D8, 0x424);

constexpr FirstGenerationCalibrationModel kCalibration = {.reference = 10, .gainsByRange = true};

constexpr CardFlashModel kFlash = {
    .address = 0x200000, .alsoFromZero = true, .handshake = Handshake::CodeFirst};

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
    .boardId = 0x14,
    .boardVersion = 0x20,
    .firmwareVersion = 0x24,
    .interrupt = {0x2C, 4},
    .baseAddresses = {0x30, 32},
    .registerPages = 2,
    .eventWords = 0x3D8,
    .events = {{EvtPropertyChanged},
               {EvtBufferedAiDataReady},
               {EvtBufferedAiOverrun},
               {EvtBufferedAiStopped},
               {EvtBufferedAiCacheOverflow}},
    .modules =
        {
            module<AnalogInput, kInputs>,
            module<AnalogOutput, kOutputs>,
            only<module<DigitalLines, kLines>, ProductKX679, ProductKX679H, ProductQD679>,
            only<module<DigitalLines, kFixedLines>, ProductQD679_845>,
            module<Counters, kCounters>,
            module<FirstGenerationCalibration, kCalibration>,
            module<CardFlash, kFlash>,
        },
};

} // namespace sim
