// Counter card.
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
            // @ct
            // @cali
            // @fw
            module<CardFlash, kFlash>,
        },
};

} // namespace sim
