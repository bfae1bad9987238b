// Multifunction cards of the first generation.
#include "sim/cards/layouts.h"
#include "sim/cards/ranges.h"
#include "sim/family.h"
#include "sim/modules/analog_input.h"
// @ao
// @dio
// @ct
// @cali
// @fw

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

// @dio

// @ct

// @cali

// @fw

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
            // @dio
            // @ct
            // @cali
            // @fw
        },
};

} // namespace sim
