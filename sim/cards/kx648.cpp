// Analog-input card with 32 channels.
#include "sim/family.h"

namespace sim {

extern const Family kx648 = {
    .driver = "zelkx648",
    .products =
        {
            {0x83F, "KX-648"},
        },
    .blockSize = 29100,
    .boardId = 0x0C,
    .boardVersion = 0x10,
    .firmwareVersion = 0x14,
    .interrupt = {0x20, 4},
    .baseAddresses = {0x24, 24},
    .registerPages = 1,
};

} // namespace sim
