// Simultaneous analog-input cards.
#include "sim/family.h"

namespace sim {

extern const Family kx606 = {
    .driver = "zelkx606",
    .products =
        {
            {0x866, "KX-606-A"},
            {0x867, "KX-606L-A"},
        },
    .blockSize = 37344,
    .boardId = 0x0C,
    .boardVersion = 0x10,
    .firmwareVersion = 0x14,
    .interrupt = {0x24, 4},
    .baseAddresses = {0x28, 24},
    .registerPages = 1,
};

} // namespace sim
