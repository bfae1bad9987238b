// Digitizer cards.
#include "sim/family.h"

namespace sim {

extern const Family kx970 = {
    .driver = "zelkx970",
    .products =
        {
            {0x815, "KX-970"},
            {0x81E, "KX-970"},
            {0x82A, "KX-970"},
        },
    .blockSize = 2884392,
    .boardId = 0x0C,
    .boardVersion = 0x18,
    .interrupt = {0x28, 4},
    .baseAddresses = {0xE0, 24},
    .registerPages = 1,
};

} // namespace sim
