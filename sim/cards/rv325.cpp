// USB digital I/O module with counters.
#include "sim/cards/layouts.h"
#include "sim/modules/counters.h"
#include "sim/modules/digital_lines.h"
#include "sim/modules/flash.h"

namespace sim {

namespace {

constexpr DigitalLinesModel kLines = {
    .inputs = {2},
    .outputs = {2},
    .inversion = 28,
    .initialStates = {62, 2},
    .rising = {30, 2},
    .falling = {32, 2},
    .gates = {34, 2},
    .events = {.words = 116,
               .rows = {{EvtDiintChannel000}, {EvtDiintChannel008}},
               .snapshots = 38,
               .recordSize = 4},
};

constexpr PropertyId kCounterSettings[] = {
    CFG_FmMethodOfCounters,
    CFG_FmCollectionPeriodOfCounters,
    CFG_FmTimeupOfCounters,
    kMethodsInForce,
};

constexpr CounterModel kCounters = {
    .counters = 2,
    .settings = 68,
    .order = kCounterSettings,
    .meter = {.kind = MeterModel::ByRequest, .clock = 100e6, .corrections = 64},
};

} // namespace

extern const Family rv325 = {
    .driver = "zelrv325",
    .products = {{0x85A, "RV-325-CE"}},
    .blockSize = 128,
    .head = kUsbHead,
    .modules =
        {
            module<DigitalLines, kLines>,
            module<Counters, kCounters>,
            module<PolledFlash, kDigitalModuleFlash>,
        },
};

} // namespace sim
