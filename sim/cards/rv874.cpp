// USB analog-input module.
#include "sim/family.h"

namespace sim {

extern const Family rv874 = {
    .driver = "zelrv874",
    .products =
        {
            {0x835, "RV-874"},
        },
    .blockSize = 272,
    .boardId = 0x10,
    .boardVersion = 0x18,
    .firmwareVersion = 0x1C,
};

} // namespace sim
