// PCI multifunction card.
#include "sim/family.h"

namespace sim {

extern const Family kl236 = {
    .driver = "zelkl236",
    .products =
        {
            {0x861, "KL-236"},
        },
    .blockSize = 50940,
    .boardId = 0x0C,
    .boardVersion = 0x10,
    .firmwareVersion = 0x14,
    .interrupt = {0x24, 4},
    .baseAddresses = {0x28, 24},
    .registerPages = 1,
};

} // namespace sim
