// USB module for sound and vibration.
#include "sim/family.h"

namespace sim {

extern const Family rv862 = {
    .driver = "zelrv862",
    .products =
        {
            {0x836, "RV-862"},
        },
    .blockSize = 29372,
    .boardId = 0x0C,
    .boardVersion = 0x10,
    .firmwareVersion = 0x14,
    .watchdog = {0x28, 3},
};

} // namespace sim
