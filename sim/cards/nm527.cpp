// Fast simultaneous analog-input cards.
#include "sim/family.h"

namespace sim {

extern const Family nm527 = {
    .driver = "zelnm527",
    .products =
        {
            {0x851, "NM-527"},
            {0x858, "NM-527L"},
        },
    .blockSize = 45852,
    .boardId = 0x0C,
    .boardVersion = 0x10,
    .firmwareVersion = 0x14,
    .interrupt = {0x20, 4},
    .baseAddresses = {0x24, 24},
    .registerPages = 1,
};

} // namespace sim
