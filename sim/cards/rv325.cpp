// USB digital I/O module with counters.
#include "sim/family.h"
// @ao
// @dio
#include "sim/modules/digital_lines.h"
// @ct
// @cali
// @fw
#include "sim/modules/flash.h"

namespace sim {

namespace {

// @ao

// @dio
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

// @ct

// @cali

// @fw

} // namespace

extern const Family rv325 = {
    .driver = "zelrv325",
    .products =
        {
            {0x85A, "RV-325-CE"},
        },
    .blockSize = 128,
    .boardId = 0x0C,
    .boardVersion = 0x10,
    .firmwareVersion = 0x14,
    .modules =
        {
            // @ao
            // @dio
            module<DigitalLines, kLines>,
            // @ct
            // @cali
            // @fw
            module<PolledFlash, kDigitalModuleFlash>,
        },
};

} // namespace sim
