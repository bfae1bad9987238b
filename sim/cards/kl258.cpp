// PCI analog-output card.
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

extern const Family kl258 = {
    .driver = "zelkl258",
    .products =
        {
            {0x863, "KL-258-BE"},
        },
    .blockSize = 25660,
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
        },
};

} // namespace sim
