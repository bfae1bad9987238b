// Multifunction cards of the first generation.
#include "sim/family.h"

namespace sim {

extern const Family kx679 = {
    .driver = "zelkx679",
    .products =
        {
            {0x812, "KX-679"},
            {0x814, "KX-679H"},
            {0x822, "QD-679"},
            {0x845, "QD-679"},
        },
    .blockSize = 1076,
    .boardId = 0x14,
    .boardVersion = 0x20,
    .firmwareVersion = 0x24,
    .interrupt = {0x2C, 4},
    .baseAddresses = {0x30, 32},
    .registerPages = 2,
};

} // namespace sim
