// USB digital I/O modules with counters.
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

extern const Family rv339 = {
    .driver = "zelrv339",
    .products =
        {
            {0x864, "RV-339-BE"},
            {0x865, "RV-339L-BE"},
        },
    .blockSize = 200,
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
