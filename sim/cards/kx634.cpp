// Analog-input card for vibration sensors.
#include "sim/family.h"

namespace sim {

extern const Family kx634 = {
    .driver = "zelkx634",
    .products =
        {
            {0x83D, "KX-634"},
        },
    .blockSize = 21128,
    .boardId = 0x0C,
    .boardVersion = 0x10,
    .firmwareVersion = 0x14,
    .interrupt = {0x20, 4},
    .baseAddresses = {0x24, 24},
    .registerPages = 1,
};

} // namespace sim
