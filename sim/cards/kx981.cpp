// Digital I/O and counter cards.
#include "sim/card.h"
#include "sim/cards/counter_layouts.h"
#include "sim/family.h"
#include "sim/modules/digital_lines.h"

namespace sim {

namespace {

// How many ports of a product have each function
struct PortCounts {
    uint32_t product;
    uint32_t outputs;
    uint32_t inputs;
    uint32_t interrupts;
    uint32_t patterns;
    uint32_t changes;
};

constexpr PortCounts kPortCounts[] = {
    {ProductKX981, 2, 2, 2, 2, 2},
    {ProductKX981_837, 1, 1, 1, 1, 1},
    {ProductKX981_838, 1, 2, 1, 2, 0},
};

std::unique_ptr<Module> digitalLines(Card& card)
{
    const PortCounts ports = *std::ranges::find(kPortCounts, card.product.id, &PortCounts::product);
    return std::make_unique<DigitalLines>(
        card, DigitalLinesModel{
                  .inputs = {ports.inputs, 0x104},
                  .outputs = {ports.outputs, 0x100},
                  .outputCopy = 0xA2,
                  .edgeCodes = {0xA5, ports.interrupts},
                  .changeMasks = {0xC8, ports.changes},
                  .patternMasks = {0xCA, ports.patterns},
                  .patternValues = {0xCC, ports.patterns},
                  .events = {.words = 0x1C4 + 4, .portsInTurn = 2, .snapshots = 0xB2, .recordSize = 4},
                  .words = {{0x70, ports.outputs},
                            {0x74, ports.inputs},
                            {0x78, ports.interrupts},
                            {0x7C, ports.patterns},
                            {0x80, ports.changes}},
              });
}

constexpr PropertyId kCounterSettings[] = {
    CFG_EcClkPolarityOfCounters,
    CFG_EcGatePolarityOfCounters,
    CFG_EcGateEnabledOfCounters,
};

constexpr CounterModel kCounters = {
    .counters = 2,
    .countAt = 0x8C,
    .settings = 0xF4,
    .order = kCounterSettings,
    .filter = {.enabled = 0xE8, .time = 0xEC, .codes = 2},
    .meter = firstGenerationMeter(0x228),
};

} // namespace

extern const Family kx981 = {
    .driver = "zelkx981",
    .products =
        {
            {0x813, "KX-981"},
            {0x837, "KX-981"},
            {0x838, "KX-981"},
        },
    .blockSize = 484,
    .head = {.boardId = 0x14, .boardVersion = 0x20, .interrupt = 0x2C, .baseAddresses = {0x30, 32}},
    .registerPages = 1,
    .mailboxData = 32,
    .modules =
        {
            digitalLines,
            module<Counters, kCounters>,
        },
};

} // namespace sim
