// Analog-input cards for sound and vibration.
#include "sim/family.h"

namespace sim {

extern const Family kx621 = {
    .driver = "zelkx621",
    .products =
        {
            {0x818, "KX-621"},
            {0x81C, "KX-621L"},
        },
    .blockSize = 20912,
    .boardId = 0x10,
    .boardVersion = 0x1C,
    .firmwareVersion = 0x20,
    .interrupt = {0x28, 4},
    .baseAddresses = {0x2C, 32},
    .registerPages = 1,
};

} // namespace sim
