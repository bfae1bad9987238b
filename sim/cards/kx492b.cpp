// Digital I/O cards of revision B: one driver, but a block of its own for each card.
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

} // namespace

extern const Family kx492b = {
    .driver = "zelkx492b",
    .products =
        {
            {0x86A, "KX-492-BE"},
        },
    .blockSize = 712,
    .boardId = 0x0C,
    .boardVersion = 0x10,
    .firmwareVersion = 0x14,
    .interrupt = {0x24, 4},
    .baseAddresses = {0x28, 24},
    .registerPages = 1,
    .modules =
        {
            // @ao
            // @dio
            // @ct
            // @cali
            // @fw
            module<CardFlash, kPlainFlash>,
        },
};

extern const Family kx459b = {
    .driver = "zelkx492b",
    .products =
        {
            {0x86C, "KX-459-B"},
        },
    .blockSize = 2364,
    .boardId = 0x0C,
    .boardVersion = 0x10,
    .firmwareVersion = 0x14,
    .interrupt = {0x24, 4},
    .baseAddresses = {0x28, 24},
    .registerPages = 1,
    .modules =
        {
            // @ao
            // @dio
            // @ct
            // @cali
            // @fw
            module<CardFlash, kPlainFlash>,
        },
};

extern const Family kx438b = {
    .driver = "zelkx492b",
    .products =
        {
            {0x86B, "KX-438-B"},
        },
    .blockSize = 1688,
    .boardId = 0x0C,
    .boardVersion = 0x10,
    .firmwareVersion = 0x14,
    .interrupt = {0x24, 4},
    .baseAddresses = {0x28, 24},
    .registerPages = 1,
    .modules =
        {
            // @ao
            // @dio
            // @ct
            // @cali
            // @fw
            module<CardFlash, kPlainFlash>,
        },
};

} // namespace sim
