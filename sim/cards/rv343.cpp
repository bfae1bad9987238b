// USB digital I/O module.
#include "sim/cards/layouts.h"
#include "sim/modules/digital_lines.h"
#include "sim/modules/flash.h"

namespace sim {

namespace {

constexpr DigitalLinesModel kLines = {
    .inputs = {1},
    .outputs = {1},
    .inversion = 28,
    .initialStates = {121, 1},
    .rising = {29, 1},
    .falling = {30, 1},
    .events = {.words = 124, .rows = {{EvtDiintChannel000, 8}}, .snapshots = 33, .recordSize = 3},
};

} // namespace

extern const Family rv343 = {
    .driver = "zelrv343",
    .products = {{0x85B, "RV-343-CE"}},
    .blockSize = 160,
    .head = kUsbHead,
    .modules =
        {
            module<DigitalLines, kLines>,
            module<PolledFlash, kDigitalModuleFlash>,
        },
};

} // namespace sim
