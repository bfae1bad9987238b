// Analog-output cards.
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

extern const Family kx693 = {
    .driver = "zelkx693",
    .products =
        {
            {0x83E, "KX-693"},
            {0x842, "KX-693L"},
        },
    .blockSize = 244,
    .boardId = 0x10,
    .boardVersion = 0x1C,
    .firmwareVersion = 0x20,
    .interrupt = {0x28, 4},
    .baseAddresses = {0x2C, 24},
    .registerPages = 1,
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
