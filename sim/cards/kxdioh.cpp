// Digital I/O cards with an interrupt per channel.
#include "sim/family.h"
// @ao
// @dio
// @ct
// @cali
// @fw
#include "sim/modules/flash.h"

namespace sim {

namespace {

// @ao

// @dio

// @ct

// @cali

// @fw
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
    .boardId = 0x10,
    .boardVersion = 0x1C,
    .firmwareVersion = 0x20,
    .interrupt = {0x2C, 4},
    .baseAddresses = {0x30, 32},
    .registerPages = 1,
    .mailboxData = 32,
    .modules =
        {
            // @ao
            // @dio
            // @ct
            // @cali
            // @fw
            module<CardFlash, kFlash>,
        },
};

} // namespace sim
