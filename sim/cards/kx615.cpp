// Counter card.
#include "sim/family.h"
// @ao
// @dio
#include "sim/card.h"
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
    .inputs = {1, 0x104, 0x0F},
    .outputs = {1, 0x100, 0x0F},
    .outputCopy = 0x5C,
    .filterMasks = {0x69, 4},
    .blockTime = {{0x70, 4}},
    .edgeCodes = {0x5E, 4},
    .patternMasks = {0x67, 1},
    .patternValues = {0x68, 1},
    .events = {.words = 0x4CC + 4,
               .rows = {{EvtDiintChannel000, 4}, {EvtDiCosintPort000}, {EvtDiPmintPort000}},
               .snapshots = 0x76,
               .recordSize = 3},
};

// A register for each output pin names its source; 0x10 to 0x13 are the bits of the port.
class RoutedLines : public DigitalLines {
public:
    using DigitalLines::DigitalLines;

private:
    uint8_t driven(uint32_t, uint8_t latch) const override
    {
        uint8_t pins = 0;
        for (uint32_t pin = 0; pin < 4; pin++) {
            const uint32_t bit = (m_card.registers.get<uint32_t>(0x180 + 4 * pin) >> 24 & 0x3F) - 0x10;
            pins |= bit < 4 ? uint8_t((latch >> bit & 1) << pin) : 0;
        }
        return pins;
    }
};

// @ct

// @cali

// @fw
constexpr CardFlashModel kFlash = {
    .address = 0x200000, .alsoFromZero = true, .handshake = Handshake::CodeFirst, .privateRegion = 0x41000};

} // namespace

extern const Family kx615 = {
    .driver = "zelkx615",
    .products =
        {
            {0x831, "KX-615"},
        },
    .blockSize = 1452,
    .boardId = 0x10,
    .boardVersion = 0x1C,
    .firmwareVersion = 0x20,
    .interrupt = {0x28, 4},
    .baseAddresses = {0x2C, 32},
    .registerPages = 1,
    .mailboxData = 32,
    .modules =
        {
            // @ao
            // @dio
            module<RoutedLines, kLines>,
            // @ct
            // @cali
            // @fw
            module<CardFlash, kFlash>,
        },
};

} // namespace sim
