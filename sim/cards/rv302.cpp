// USB multifunction modules.
#include "sim/family.h"

namespace sim {

extern const Family rv302 = {
    .driver = "zelrv302",
    .products =
        {
            {0x854, "RV-302"},
            {0x852, "RV-318"},
        },
    .blockSize = 24956,
    .boardId = 0x0C,
    .boardVersion = 0x10,
    .firmwareVersion = 0x14,
};

} // namespace sim
