// What there is to know of a kind of card, typed from its data sheet.
#ifndef ZELK_SIM_PRODUCT_H
#define ZELK_SIM_PRODUCT_H

#include <stdint.h>

namespace sim {

// Offsets are those of the block that the kernel shares with the driver; 0 means that there is no such
// field. Word 0 holds the block's size, word 1 the product id.
struct Product {
    const char* name;
    uint32_t id;
    const char* driver; // the plug-in that serves it
    uint32_t blockSize;
    uint32_t boardId;
    uint32_t boardVersion;
    uint32_t firmwareVersion;
    uint32_t interrupt;
    uint32_t baseAddresses;
    uint32_t registerPages; // before the mailbox; 0: no register window, a USB module
};

// The product, or null.
const Product* findProduct(uint32_t id);

} // namespace sim

#endif
