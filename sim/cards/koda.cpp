// Modules of the modular USB line: one driver, but a block of its own for each module.
#include "sim/family.h"

namespace sim {

extern const Family koda161 = {
    .driver = "zelkoda",
    .products =
        {
            {0x848, "KODA-161"},
        },
    .blockSize = 29420,
    .boardId = 0x10,
    .boardVersion = 0x14,
    .firmwareVersion = 0x18,
    .watchdog = {0x30, 2},
};

extern const Family koda173 = {
    .driver = "zelkoda",
    .products =
        {
            {0x855, "KODA-173"},
        },
    .blockSize = 30260,
    .boardId = 0x10,
    .boardVersion = 0x14,
    .firmwareVersion = 0x18,
    .watchdog = {0x30, 6},
};

extern const Family koda185 = {
    .driver = "zelkoda",
    .products =
        {
            {0x849, "KODA-185"},
        },
    .blockSize = 252,
    .boardId = 0x10,
    .boardVersion = 0x14,
    .firmwareVersion = 0x18,
    .watchdog = {0x30, 2},
};

extern const Family koda214 = {
    .driver = "zelkoda",
    .products =
        {
            {0x84E, "KODA-214"},
        },
    .blockSize = 29092,
    .boardId = 0x10,
    .boardVersion = 0x14,
    .firmwareVersion = 0x18,
};

extern const Family koda226 = {
    .driver = "zelkoda",
    .products =
        {
            {0x84F, "KODA-226"},
        },
    .blockSize = 29196,
    .boardId = 0x10,
    .boardVersion = 0x14,
    .firmwareVersion = 0x18,
};

extern const Family koda238 = {
    .driver = "zelkoda",
    .products =
        {
            {0x84A, "KODA-238"},
        },
    .blockSize = 28972,
    .boardId = 0x10,
    .boardVersion = 0x14,
    .firmwareVersion = 0x18,
};

extern const Family koda249 = {
    .driver = "zelkoda",
    .products =
        {
            {0x84B, "KODA-249"},
        },
    .blockSize = 272,
    .boardId = 0x10,
    .boardVersion = 0x14,
    .firmwareVersion = 0x18,
};

extern const Family koda253 = {
    .driver = "zelkoda",
    .products =
        {
            {0x84D, "KODA-253"},
        },
    .blockSize = 28980,
    .boardId = 0x10,
    .boardVersion = 0x14,
    .firmwareVersion = 0x18,
};

extern const Family koda268 = {
    .driver = "zelkoda",
    .products =
        {
            {0x86D, "KODA-268"},
        },
    .blockSize = 29084,
    .boardId = 0x10,
    .boardVersion = 0x14,
    .firmwareVersion = 0x18,
};

} // namespace sim
