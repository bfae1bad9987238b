// USB digital I/O modules with counters.
#include "sim/cards/layouts.h"
#include "sim/modules/counters.h"
#include "sim/modules/digital_lines.h"
#include "sim/modules/flash.h"

namespace sim {

namespace {

// The kernel driver serves six ports, of which the RV-339L-BE brings out three.
constexpr DigitalLinesModel kLines = {
    .inputs = {6},
    .outputs = {6},
    .inversion = 34,
    .directions = {28, 6},
    .directionCodes = true,
    .initialStates = {98, 6},
    .rising = {40, 6},
    .falling = {46, 6},
    .gates = {52, 6},
    .events = {.words = 188,
               .rows = {{EvtDiintChannel016}, {EvtDiintChannel040}},
               .snapshots = 60,
               .recordSize = 8},
};

constexpr PropertyId kCounterSettings[] = {
    CFG_FmMethodOfCounters,
    kUnusedList,
    CFG_FmCollectionPeriodOfCounters,
    CFG_FmTimeupOfCounters,
    kMethodsInForce,
    CFG_TmrFrequencyOfCounters,
    CFG_PoHiPeriodOfCounters,
    CFG_PoLoPeriodOfCounters,
};

constexpr CounterModel kCounters = {
    .counters = 2,
    .settings = 108,
    .order = kCounterSettings,
    .timer = {20e-9},
    .pulse = {10e-9},
    .meter = {.kind = MeterModel::ByRequest, .clock = 100e6, .corrections = 104},
};

} // namespace

extern const Family rv339 = {
    .driver = "zelrv339",
    .products =
        {
            {0x864, "RV-339-BE"},
            {0x865, "RV-339L-BE"},
        },
    .blockSize = 200,
    .head = kUsbHead,
    .modules =
        {
            module<DigitalLines, kLines>,
            module<Counters, kCounters>,
            module<PolledFlash, kDigitalModuleFlash>,
        },
};

} // namespace sim
