// PCI multifunction cards, 16 bits.
#include "sim/family.h"

namespace sim {

extern const Family kl247 = {
    .driver = "zelkl247",
    .products =
        {
            {0x859, "KL-247B"},
            {0x85C, "KL-247LB"},
            {0x85D, "KL-247H"},
        },
    .blockSize = 50172,
    .boardId = 0x0C,
    .boardVersion = 0x10,
    .firmwareVersion = 0x14,
    .interrupt = {0x24, 4},
    .baseAddresses = {0x28, 24},
    .registerPages = 1,
};

} // namespace sim
