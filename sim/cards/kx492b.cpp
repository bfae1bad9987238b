// Digital I/O cards of revision B: one driver, but a block of its own for each card.
#include "sim/cards/counter_layouts.h"
#include "sim/cards/layouts.h"
#include "sim/modules/digital_lines.h"
#include "sim/modules/flash.h"

namespace sim {

namespace {

constexpr DigitalLinesModel kLines492 = {
    .inputs = {1, 0x184},
    .outputs = {1, 0x284},
    .outputCopy = 0x4D,
    .filterMasks = {0x4F, 1},
    .blockTime = {{0x4E, 1}},
    .rising = {0x50, 1},
    .falling = {0x51, 1},
    .changeMasks = {0x52, 1},
    .patternMasks = {0x53, 1},
    .patternValues = {0x54, 1},
    .events = {.words = 0x28C,
               .rows = {{EvtDiintChannel000, 8}, {EvtDiPmintPort000, 1}, {EvtDiCosintPort000, 1}},
               .snapshots = 0x57,
               .recordSize = 3},
};

constexpr DigitalLinesModel kLines459 = {
    .inputs = {12, 0x184},
    .outputs = {12, 0x384},
    .directions = {0x4C, 12},
    .openStates = {0x58, 12},
    .filterMasks = {0x71, 12},
    .blockTime = {.code = {0x70, 1}, .start = 1},
    .rising = {0x7D, 12},
    .falling = {0x89, 12},
    .changeMasks = {0x95, 12},
    .patternMasks = {0xA1, 12},
    .patternValues = {0xAD, 12},
    .events = {.words = 0x758,
               .rows = {{EvtDiintChannel000, 96}, {EvtDiPmintPort000, 12}, {EvtDiCosintPort000, 12}},
               .snapshots = 0xBB,
               .recordSize = 14},
};

constexpr DigitalLinesModel kLines438 = {
    .inputs = {6, 0x184},
    .outputs = {6, 0x284},
    .directions = {0x4C, 6},
    .openStates = {0x52, 6},
    .filterMasks = {0x5F, 6},
    .blockTime = {.code = {0x5E, 1}, .start = 1},
    .rising = {0x65, 6},
    .falling = {0x6B, 6},
    .changeMasks = {0x71, 6},
    .patternMasks = {0x77, 6},
    .patternValues = {0x7D, 6},
    .events = {.words = 0x58C,
               .rows = {{EvtDiintChannel000, 48}, {EvtDiPmintPort000, 6}, {EvtDiCosintPort000, 6}},
               .snapshots = 0x85,
               .recordSize = 8},
};

constexpr auto kCounterSettings492 = laterCounterSettings(
    kTimerLowHalves, CFG_TmrOutSignalOfCounters, CFG_TmrGatePolarityOfCounters, CFG_TmrGateEnabledOfCounters,
    CFG_FmMethodOfCounters, CFG_FmCollectionPeriodOfCounters, CFG_FmTimeupOfCounters, CFG_PiTimeupOfCounters,
    CFG_PoHiPeriodOfCounters, CFG_PoLoPeriodOfCounters, CFG_PoOutSignalOfCounters, CFG_PoOutCountOfCounters,
    CFG_PoGatePolarityOfCounters, CFG_PoGateEnabledOfCounters);

constexpr CounterModel kCounters492 = {
    .counters = 2,
    .settings = 0x78,
    .order = kCounterSettings492,
    .filter = {.enabled = 0x75, .time = 0x74, .codes = 1, .codeSize = 1},
    .timer = {50e-6, 2},
    .pulse = {50e-6, 1},
    .meter =
        {.kind = MeterModel::RevisionB, .value = 0x378, .step = 0x80, .clock = 40e6, .collection = 0x148},
    .timerEvents = 0x2B4,
    .oneShotEvents = 0x2BC,
};

constexpr auto kCounterSettings438 = laterCounterSettings(
    kTimerLowHalves, CFG_TmrOutSignalOfCounters, CFG_TmrGatePolarityOfCounters, CFG_TmrGateEnabledOfCounters,
    CFG_FmMethodOfCounters, CFG_FmCollectionPeriodOfCounters, CFG_FmTimeupOfCounters,
    CFG_PoHiPeriodOfCounters, CFG_PoLoPeriodOfCounters, CFG_PoOutSignalOfCounters, CFG_PoOutCountOfCounters,
    CFG_PoGatePolarityOfCounters, CFG_PoGateEnabledOfCounters, CFG_PiTimeupOfCounters);

constexpr CounterModel kCounters438 = {
    .counters = 3,
    .settings = 0x270,
    .order = kCounterSettings438,
    .filter = {.enabled = 0x26D, .time = 0x26C, .codes = 1, .codeSize = 1},
    .timer = {25e-9, 2},
    .pulse = {25e-9, 1},
    .meter = {.kind = MeterModel::RevisionB,
              .value = 0x378,
              .step = 0x80,
              .clock = 40e6,
              .periodShortBy = 1,
              .widthShortBy = 1,
              .collection = 0x3A0},
    .timerEvents = 0x67C,
    .oneShotEvents = 0x688,
};

} // namespace

extern const Family kx492b = {
    .driver = "zelkx492b",
    .products = {{0x86A, "KX-492-BE"}},
    .blockSize = 712,
    .head = kPciHead,
    .registerPages = 1,
    .modules =
        {
            module<DigitalLines, kLines492>,
            module<Counters, kCounters492>,
            module<CardFlash, kPlainFlash>,
        },
};

extern const Family kx459b = {
    .driver = "zelkx492b",
    .products = {{0x86C, "KX-459-B"}},
    .blockSize = 2364,
    .head = kPciHead,
    .registerPages = 1,
    .modules =
        {
            module<DigitalLines, kLines459>,
            module<CardFlash, kPlainFlash>,
        },
};

extern const Family kx438b = {
    .driver = "zelkx492b",
    .products = {{0x86B, "KX-438-B"}},
    .blockSize = 1688,
    .head = kPciHead,
    .registerPages = 1,
    .modules =
        {
            module<DigitalLines, kLines438>,
            module<Counters, kCounters438>,
            module<CardFlash, kPlainFlash>,
        },
};

} // namespace sim
