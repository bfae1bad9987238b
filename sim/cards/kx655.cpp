// Multifunction cards of the first generation, 12 bits.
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
    .settings = {0x64, 0x74},
    .channelCount = 0x84,
    .sampleBits = 12,
    .sampleShift = 20,
    .latest = {.offset = 0x1000},
    .clocked =
        {
            .layout = firstGenerationParameters(0),
            .parameters = 0xA0,
            .divider = {.timeBase = 100e6, .word = 0x28, .shared = true},
            .state = 0x134,
            .ringLength = 0x140,
            .overrun = 0x160,
            .unit = 0x148,
            .writePosition = 0x154,
            .readPosition = 0x158,
            .wrapped = 0x15C,
            .startTime = 0x16C,
        },
};

// @ao

// @dio

// @ct

// @cali

// @fw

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
            // @ao
            // @dio
            // @ct
            // @cali
            // @fw
        },
};

} // namespace sim
