// What there is to know of a family of cards that one driver serves, typed from their data sheets. A file in
// `sim/cards/` describes each family.
#ifndef ZELK_SIM_FAMILY_H
#define ZELK_SIM_FAMILY_H

#include <stdint.h>

#include <initializer_list>
#include <span>

namespace sim {

struct Product {
    uint32_t id;
    const char* name;
};

// A field of the block that the kernel shares with the driver; a size of 0 means that there is none. The
// block's first two words are its size and the product id.
struct Field {
    uint32_t offset = 0;
    uint32_t size = 0;
};

struct Family {
    const char* driver; // the plug-in that serves it
    std::initializer_list<Product> products;

    uint32_t blockSize;
    uint32_t boardId;
    uint32_t boardVersion;
    uint32_t firmwareVersion = 0; // 0: not reported
    Field interrupt = {};
    Field baseAddresses = {};

    uint32_t registerPages = 0; // before the mailbox; a USB module has no register window
    uint32_t mailboxData = 16;  // where the data of a write to the card stand in the mailbox
    Field watchdog = {};        // outputs that the watchdog drives; a pattern as long and a time follow
};

// Every family, and the one that a product belongs to; null when none does.
std::span<const Family* const> families();
const Family* familyOf(uint32_t productId);

} // namespace sim

#endif
