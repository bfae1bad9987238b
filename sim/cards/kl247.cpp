// PCI multifunction cards, 16 bits.
#include "sim/cards/ranges.h"
#include "sim/family.h"

namespace sim {

extern const Family kl247 = {
    .driver = "zelkl247",
    .products =
        {
            {0x859, "KL-247B"},
            {0x85C, "KL-247LB"},
            {0x85D, "KL-247H"},
        },
    .blockSize = 50172,
    .boardId = 0x0C,
    .boardVersion = 0x10,
    .firmwareVersion = 0x14,
    .interrupt = {0x24, 4},
    .baseAddresses = {0x28, 24},
    .registerPages = 1,
    .eventWords = 0xC360,
    .events = {{EvtBufferedAiDataReady},
               {EvtBufferedAiOverrun},
               {EvtBufferedAiStopped},
               {EvtBufferedAiCacheOverflow}},
    .analogInput =
        {
            .channels = 16,
            .pairs = true,
            .ranges = kPciRanges,
            .settings = {0x4C, 0x5C},
            .channelCount = 0x6C,
            .sampleBits = 16,
            .sampleShift = 16,
            .latest = {.offset = 0x154},
            .clocked =
                {
                    .layout = {.size = 48,
                               .mark = 0x00,
                               .start = 0x04,
                               .count = 0x08,
                               .mask = 0x0C,
                               .clockSource = 0x10,
                               .rate = 0x14,
                               .sectionLength = 0x20,
                               .sectionCount = 0x24,
                               .cycles = 0x28,
                               .ringLength = 0x2C},
                    .parameters = 0x70,
                    .divider = {.timeBase = 40e6, .word = 0x1C, .shared = true},
                    .driverRing = true,
                    .state = 0xA4,
                    .ringLength = 0xA8,
                    .overrun = 0xBC,
                    .unit = 0xB4,
                    .recordCount = 0xC4,
                    .firstRecord = 0xC8,
                    .record = {.table = 0xD8,
                               .size = 24,
                               .flags = 0,
                               .closed = 4,
                               .offset = 4,
                               .written = 8,
                               .read = 16},
                },
        },
};

} // namespace sim
