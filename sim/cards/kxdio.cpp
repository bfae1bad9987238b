// Digital I/O cards, some with counters.
#include "sim/card.h"
#include "sim/cards/counter_layouts.h"
#include "sim/cards/layouts.h"
#include "sim/modules/flash.h"
#include "sim/modules/freezing_lines.h"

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
    uint32_t filters;
    bool freezes = false;
    bool turns = false; // its ports into inputs or outputs
};

// clang-format off
constexpr PortCounts kPortCounts[] = {
    {ProductKX446,  2,  2,  2,  2,  2,  2},
    {ProductKX463,  1,  1,  1,  0,  0,  1},
    {ProductKX474,  4,  4,  4,  0,  0,  4, true},
    {ProductKX412,  0,  8,  4,  0,  0,  8},
    {ProductKX492,  1,  1,  1,  1,  1,  1},
    {ProductKX438,  6,  6,  6,  6,  6,  6, false, true},
    {ProductKX459, 12, 12, 12, 12, 12, 12, false, true},
    {ProductKX416,  2,  2,  2,  2,  2,  2},
};
// clang-format on

std::unique_ptr<Module> digitalLines(Card& card)
{
    const PortCounts ports = *std::ranges::find(kPortCounts, card.product.id, &PortCounts::product);
    const uint32_t outputRegisters = 0x40;
    const uint32_t inputRegisters = ports.turns ? outputRegisters : 0x60;
    const DigitalLinesModel model = {
        .inputs = {ports.inputs, inputRegisters},
        .outputs = {ports.outputs, outputRegisters},
        .outputCopy = 0x26C,
        .directions = {0x24C, ports.turns ? ports.outputs : 0},
        .filterMasks = {0x29C, ports.filters},
        .blockTime = {.code = {0x2AC, 4}, .count = ports.filters, .start = 60},
        .edgeCodes = {0x28C, ports.interrupts},
        .changeMasks = {0x610, ports.changes},
        .patternMasks = {0x620, ports.patterns},
        .patternValues = {0x630, ports.patterns},
        .events = {.words = 0x9D8 + 4, .portsInTurn = 12, .snapshots = 0x2B0 + 18 + 2, .recordSize = 18},
        .words = {{0x70, ports.outputs},
                  {0x74, ports.freezes},
                  {0x78, ports.inputs},
                  {0x7C, ports.interrupts},
                  {0x80, ports.patterns},
                  {0x84, ports.changes},
                  {0x88, ports.filters},
                  {0x640, inputRegisters},
                  {0x644, outputRegisters}},
    };
    return ports.freezes ? std::make_unique<FreezingLines>(card, model, 0x238)
                         : std::make_unique<DigitalLines>(card, model);
}

constexpr PropertyId kCounterSettings[] = {
    CFG_EcClkPolarityOfCounters,
    CFG_EcGatePolarityOfCounters,
    CFG_EcGateEnabledOfCounters,
    CFG_OsClkSourceOfCounters,
    CFG_OsGateSourceOfCounters,
    CFG_OsDelayCountOfCounters,
    CFG_OsClkPolarityOfCounters,
    CFG_OsGatePolarityOfCounters,
    CFG_OsOutSignalOfCounters,
    CFG_TmrFrequencyOfCounters,
    CFG_TmrGatePolarityOfCounters,
    CFG_TmrGateEnabledOfCounters,
    CFG_TmrOutSignalOfCounters,
    kUnusedList,
    kUnusedList,
    kUnusedList,
    CFG_PoHiPeriodOfCounters,
    CFG_PoLoPeriodOfCounters,
    CFG_PoGatePolarityOfCounters,
    CFG_PoGateEnabledOfCounters,
    CFG_PoOutSignalOfCounters,
};

template <uint32_t count>
constexpr CounterModel kCounters = {
    .counters = count,
    .countAt = 0x9C,
    .settings = 0x698,
    .order = kCounterSettings,
    .listLength = 8,
    .filter = {.enabled = 0x670, .time = 0x678, .codes = 8},
    .timer = {50e-9},
    .pulse = {50e-9},
    .meter = firstGenerationMeter(0x228),
    .timerEvents = 0x9D8 + 4 * 45,
    .oneShotEvents = 0x9D8 + 4 * 37,
};

constexpr CardFlashModel kUpperFlash = {.address = 0x200000, .handshake = Handshake::CodeFirst};

} // namespace

extern const Family kxdio = {
    .driver = "zelkxdio",
    .products =
        {
            {0x803, "KX-446"},
            {0x804, "KX-463"},
            {0x805, "KX-474"},
            {0x809, "KX-412"},
            {0x80C, "KX-492"},
            {0x80D, "KX-438"},
            {0x80F, "KX-459"},
            {0x82E, "KX-416"},
        },
    .blockSize = 2736,
    .head = kDigitalHead,
    .registerPages = 1,
    .modules =
        {
            digitalLines,
            only<module<Counters, kCounters<2>>, ProductKX446, ProductKX474, ProductKX412, ProductKX492>,
            only<module<Counters, kCounters<3>>, ProductKX438>,
            only<module<Counters, kCounters<8>>, ProductKX463>,
            only<module<CardFlash, kUpperFlash>, 0x803, 0x804, 0x80C, 0x80D, 0x80F>,
            only<module<CardFlash, kCodeFirstFlash>, 0x805, 0x809, 0x82E>,
        },
};

} // namespace sim
