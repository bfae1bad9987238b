// Digital I/O cards, some with counters.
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
    .boardId = 0x10,
    .boardVersion = 0x1C,
    .firmwareVersion = 0x20,
    .interrupt = {0x2C, 4},
    .baseAddresses = {0x30, 32},
    .registerPages = 1,
    .modules =
        {
            // @ao
            // @dio
            // @ct
            // @cali
            // @fw
            only<module<CardFlash, kUpperFlash>, 0x803, 0x804, 0x80C, 0x80D, 0x80F>,
            only<module<CardFlash, kCodeFirstFlash>, 0x805, 0x809, 0x82E>,
        },
};

} // namespace sim
