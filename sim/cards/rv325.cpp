// USB digital I/O module with counters.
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

extern const Family rv325 = {
    .driver = "zelrv325",
    .products =
        {
            {0x85A, "RV-325-CE"},
        },
    .blockSize = 128,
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
