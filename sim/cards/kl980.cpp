// PCI analog-input card with 32 channels.
#include "sim/family.h"

namespace sim {

extern const Family kl980 = {
    .driver = "zelkl980",
    .products =
        {
            {0x862, "KL-980U-BE"},
        },
    .blockSize = 25048,
    .boardId = 0x0C,
    .boardVersion = 0x10,
    .firmwareVersion = 0x14,
    .interrupt = {0x24, 4},
    .baseAddresses = {0x28, 24},
    .registerPages = 1,
};

} // namespace sim
