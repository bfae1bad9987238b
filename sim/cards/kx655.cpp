// Multifunction cards of the first generation, 12 bits.
#include "sim/family.h"

namespace sim {

extern const Family kx655 = {
    .driver = "zelkx655",
    .products =
        {
            {0x8B4, "KX-655"},
            {0x81B, "QD-655"},
            {0x847, "QD-655B"},
        },
    .blockSize = 1056,
    .boardId = 0x10,
    .boardVersion = 0x1C,
    .firmwareVersion = 0x20,
    .interrupt = {0x28, 4},
    .baseAddresses = {0x2C, 32},
    .registerPages = 2,
};

} // namespace sim
