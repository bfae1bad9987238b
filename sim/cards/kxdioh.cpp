// Digital I/O cards with an interrupt per channel.
#include "sim/card.h"
#include "sim/cards/layouts.h"
#include "sim/modules/digital_lines.h"
#include "sim/modules/flash.h"

namespace sim {

namespace {

// How many ports of a product have each function. All inputs have filters.
struct PortCounts {
    uint32_t product;
    uint32_t outputs;
    uint32_t inputs;
    uint32_t interrupts;
    bool separateEdges = false; // a channel can have both, or none
};

// clang-format off
constexpr PortCounts kPortCounts[] = {
    {ProductKX412H,    0,  8,  8},
    {ProductKX474H,    4,  4,  4},
    {ProductKX403H,    4,  4,  2},
    {ProductKX405H,    2,  2,  2},
    {ProductKX487DIO,  8,  8,  8},
    {ProductKX487DI,   0, 16, 16},
    {ProductKX487DO,  16,  0,  0},
    {ProductKX425UH,   2,  2,  2, true},
    {ProductKX425U,    2,  2,  2, true},
    {ProductKX409AH,   1,  1,  1, true},
    {ProductKX409DH,   1,  1,  1, true},
};
// clang-format on

constexpr std::initializer_list<EventWords> kInterrupts = {{EvtDiintChannel000, 128}};

std::unique_ptr<Module> digitalLines(Card& card)
{
    const PortCounts ports = *std::ranges::find(kPortCounts, card.product.id, &PortCounts::product);
    const uint32_t toInputs = (ports.outputs + 3) / 4 * 4;
    const uint32_t separate = ports.separateEdges ? ports.interrupts : 0;
    return std::make_unique<DigitalLines>(
        card, DigitalLinesModel{
                  .inputs = {ports.inputs, 0x100 + toInputs},
                  .outputs = {ports.outputs, 0x100},
                  .outputCopy = 0xAC,
                  .circuitTypes = {0xE0, ports.outputs},
                  .filterMasks = {0xCC, ports.inputs},
                  .blockTime = {.code = {0xDC, 4}, .count = ports.inputs, .start = 7},
                  .edgeChoice = {0xF0, ports.interrupts - separate},
                  .rising = {0xF0, separate},
                  .falling = {0x100, separate},
                  .events = {.words = 0xA10, .rows = kInterrupts, .snapshots = 0x110 + 2, .recordSize = 18},
                  .words = {{0x70, ports.outputs},
                            {0x74, toInputs},
                            {0x7C, ports.inputs},
                            {0x80, ports.interrupts},
                            {0x84, ports.separateEdges},
                            {0x90, ports.inputs}},
              });
}

constexpr CardFlashModel kFlash = {.handshake = Handshake::CodeFirst, .privateRegion = 0x1000};

} // namespace

extern const Family kxdioh = {
    .driver = "zelkxdioh",
    .products =
        {
            {0x81F, "KX-412H"},
            {0x820, "KX-474H"},
            {0x82F, "KX-403H"},
            {0x830, "KX-405H"},
            {0x832, "KX-487DIO"},
            {0x833, "KX-487DI"},
            {0x834, "KX-487DO"},
            {0x839, "KX-425UH"},
            {0x83A, "KX-425U"},
            {0x843, "KX-409AH"},
            {0x844, "KX-409DH"},
        },
    .blockSize = 3108,
    .head = kDigitalHead,
    .registerPages = 1,
    .mailboxData = 32,
    .modules =
        {
            digitalLines,
            module<CardFlash, kFlash>,
        },
};

} // namespace sim
