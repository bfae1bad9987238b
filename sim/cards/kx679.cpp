// Multifunction cards of the first generation.
#include "sim/cards/layouts.h"
#include "sim/cards/ranges.h"
#include "sim/family.h"
#include "sim/modules/analog_input.h"
// @ao
#include "sim/cards/output_ranges.h"
#include "sim/modules/analog_output.h"
// @dio
// @ct
// @cali
// @fw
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
    .latest = {.offset = 0x1000},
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

// @ao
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

// @dio

// @ct

// @cali

// @fw
constexpr CardFlashModel kFlash = {.address = 0x200000, .alsoFromZero = true, .handshake = Handshake::CodeFirst};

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
            // @ao
            module<AnalogOutput, kOutputs>,
            // @dio
            // @ct
            // @cali
            // @fw
            module<CardFlash, kFlash>,
        },
};

} // namespace sim
