// Multifunction cards of the first generation, 12 bits.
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

constexpr AnalogOutputModel kOutputs = {
    .channels = 2,
    .bits = 12,
    .shift = 20,
    .registers = {.first = 0x274, .load = 0x200},
    .ranges = kCardOutputRanges,
    .gains = 0x180,
    .gainSize = 4,
    .references = 0x188,
    .clocked =
        {
            .layout = {.size = 124,
                       .clockSource = 12,
                       .rate = 20,
                       .divider = 28,
                       .sectionLength = 32,
                       .ringLength = 40,
                       .triggers = {44, 84}},
            .parameters = 0x1C8,
            .scanRate = countingDown<100'000'000>,
            .state = 0x1AC,
            .ringLength = 0x1B4,
            .userPosition = 0x1B8,
            .kernelPosition = 0x1BC,
            .wrapped = 0x1C0,
            .eventWords = 0x3D8,
        },
};

// Three ports of either direction, or two input ports and an output port.
constexpr DigitalLinesModel digitalLines(uint32_t inputs)
{
    const bool fixed = inputs == 2;
    return {
        .inputs = {inputs, 0x300},
        .outputs = {.count = fixed ? 1u : 3u, .registers = 0x300, .first = fixed ? 2u : 0u},
        .outputCopy = 0x265,
        .directions = {0x25F, fixed ? 0u : 3u},
        .openStates = {0x25C, 3},
        .filterMasks = {0x26E, inputs},
        .blockTime = {.code = {0x274, 4}, .count = inputs, .start = 1},
        .edgeCodes = {0x26B, inputs},
        .changeMasks = {0x2A5, inputs},
        .patternMasks = {0x2A8, inputs},
        .patternValues = {0x2AB, inputs},
        .events = {.words = 0x3C4 + 10 * 4, .portsInTurn = 3, .snapshots = 0x27A, .recordSize = 5},
    };
}

constexpr DigitalLinesModel kLines = digitalLines(3);
constexpr DigitalLinesModel kFixedLines = digitalLines(2);

constexpr CounterModel kCounters = multifunctionCounters(0x2C4, 0x410);

constexpr uint32_t kSelectors[] = {3, 0, 1, 0, 2, 0, 0, 0, 0, 5, 7, 4, 6};
constexpr FirstGenerationCalibrationModel kCalibration = {.reference = 5, .selectors = kSelectors};

constexpr CardFlashModel kFlash = {
    .address = 0x200000, .alsoFromZero = true, .handshake = Handshake::CodeFirst};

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
    .boardId = 0x10,
    .boardVersion = 0x1C,
    .firmwareVersion = 0x20,
    .interrupt = {0x28, 4},
    .baseAddresses = {0x2C, 32},
    .registerPages = 2,
    .eventWords = 0x3C4,
    .events = {{EvtPropertyChanged},
               {EvtBufferedAiDataReady},
               {EvtBufferedAiOverrun},
               {EvtBufferedAiStopped},
               {EvtBufferedAiCacheOverflow}},
    .modules =
        {
            module<AnalogInput, kInputs>,
            module<AnalogOutput, kOutputs>,
            only<module<DigitalLines, kLines>, ProductKX655, ProductQD655>,
            only<module<DigitalLines, kFixedLines>, ProductQD655B>,
            module<Counters, kCounters>,
            module<FirstGenerationCalibration, kCalibration>,
            module<CardFlash, kFlash>,
        },
};

} // namespace sim
