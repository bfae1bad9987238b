// PCI multifunction card.
#include "sim/cards/ranges.h"
#include "sim/family.h"

namespace sim {

extern const Family kl236 = {
    .driver = "zelkl236",
    .products =
        {
            {0x861, "KL-236"},
        },
    .blockSize = 50940,
    .boardId = 0x0C,
    .boardVersion = 0x10,
    .firmwareVersion = 0x14,
    .interrupt = {0x24, 4},
    .baseAddresses = {0x28, 24},
    .registerPages = 1,
    .eventWords = 0xC650,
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
            .sampleBits = 12,
            .sampleShift = 20,
            .latest = {.offset = 0x154},
            .clocked =
                {
                    .layout = {.size = 84,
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
                    .state = 0xC8,
                    .ringLength = 0xCC,
                    .overrun = 0xE4,
                    .holdOpenRecords = 0xD4,
                    .unit = 0xD8,
                    .recordCount = 0xEC,
                    .firstRecord = 0xF0,
                    .record = {.table = 0x104,
                               .size = 24,
                               .flags = 0,
                               .closed = 2,
                               .offset = 4,
                               .written = 8,
                               .read = 16},
                },
        },
};

} // namespace sim
