// USB digital I/O module.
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

extern const Family rv343 = {
    .driver = "zelrv343",
    .products =
        {
            {0x85B, "RV-343-CE"},
        },
    .blockSize = 160,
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
            module<PolledFlash, kDigitalModuleFlash>,
        },
};

} // namespace sim
