// Card for triggered pulse output.
#include "sim/family.h"
#include "sim/modules/counters.h"
#include "sim/modules/digital_lines.h"
#include "sim/modules/flash.h"

namespace sim {

namespace {

constexpr DigitalLinesModel kLines = {
    .inputs = {2, 0x154},
    .outputs = {2, 0x1D0},
    .outputCopy = 0x56,
    .circuitTypes = {0x62, 2},
    .filterMasks = {0x5C, 2},
    .blockTime = {.code = {0x58, 4}, .count = 16},
    .rising = {0x64, 2},
    .falling = {0x66, 2},
    .patternMasks = {0xB4, 2},
    .patternValues = {0xB6, 2},
    .events = {.words = 0x1AC,
               .rows = {{EvtDiintChannel000, 12}, {EvtDiPmintPort000, 2}},
               .snapshots = 0x6A,
               .recordSize = 4},
};

constexpr PropertyId kCounterSettings[] = {
    CFG_PoHiPeriodOfCounters,          CFG_PoLoPeriodOfCounters,      CFG_PoOutSignalOfCounters,
    CFG_PoOutCountOfCounters,          CFG_PoGateEnabledOfCounters,   CFG_PoGatePolarityOfCounters,
    CFG_PoTriggerActionOfCounters,     CFG_PoTriggerSourceOfCounters, CFG_PoTriggerEdgeOfCounters,
    CFG_PoTriggerDelayCountOfCounters,
};

constexpr CounterModel kCounters = {
    .counters = 4,
    .settings = 0xCC,
    .order = kCounterSettings,
    .filter = {.enabled = 0xB8, .time = 0xBC, .codes = 4},
    .pulse = {25e-9, 1},
    .meter = {.kind = MeterModel::ValueOnly, .value = 0x26C, .step = 0x80},
};

constexpr CardFlashModel kFlash = {.handshake = Handshake::AddressFirst};

} // namespace

extern const Family hz730 = {
    .driver = "zelhz730",
    .products = {{0x857, "HZ-730"}},
    .blockSize = 488,
    .head = {.boardId = 0x0C,
             .boardVersion = 0x18,
             .firmwareVersion = 0x1C,
             .interrupt = 0x20,
             .baseAddresses = {0x24, 32}},
    .registerPages = 1,
    .modules =
        {
            module<DigitalLines, kLines>,
            module<Counters, kCounters>,
            module<CardFlash, kFlash>,
        },
};

} // namespace sim
