// Digital I/O and counter cards.
#include "sim/family.h"
// @ao
// @dio
// @ct
// @cali
// @fw

namespace sim {

namespace {

// @ao

// @dio

// @ct

// @cali

// @fw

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
    .boardId = 0x14,
    .boardVersion = 0x20,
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
        },
};

} // namespace sim
