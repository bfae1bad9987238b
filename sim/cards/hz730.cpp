// Card for triggered pulse output.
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
constexpr CardFlashModel kFlash = {.handshake = Handshake::AddressFirst};

} // namespace

extern const Family hz730 = {
    .driver = "zelhz730",
    .products =
        {
            {0x857, "HZ-730"},
        },
    .blockSize = 488,
    .boardId = 0x0C,
    .boardVersion = 0x18,
    .firmwareVersion = 0x1C,
    .interrupt = {0x20, 4},
    .baseAddresses = {0x24, 32},
    .registerPages = 1,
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
