// USB analog-output module.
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

extern const Family rv896 = {
    .driver = "zelrv896",
    .products =
        {
            {0x83B, "RV-896"},
        },
    .blockSize = 156,
    .boardId = 0x0C,
    .boardVersion = 0x10,
    .firmwareVersion = 0x14,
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
