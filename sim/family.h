// What there is to know of a family of cards that one driver serves, typed from their data sheets. A file in
// `sim/cards/` describes each family.
#ifndef ZELK_SIM_FAMILY_H
#define ZELK_SIM_FAMILY_H

#include <stdint.h>

#include <initializer_list>
#include <memory>
#include <span>

#include "sim/module.h"
#include "zelkctrl.h"

namespace sim {

class Card;

struct Product {
    uint32_t id;
    const char* name;
    // Where it differs from its family
    uint32_t analogInputs = 0;
    uint32_t sampleBits = 0;
};

// A field of the block that the kernel shares with the driver; a size of 0 means that there is none.
struct Field {
    uint32_t offset = 0;
    uint32_t size = 0;
};

// Where the block that the kernel shares tells of its device, behind its size and the product id.
struct BlockHead {
    uint32_t boardId;
    uint32_t boardVersion;
    uint32_t firmwareVersion = 0; // 0: not reported
    uint32_t interrupt = 0;       // 0: none, as on a USB module
    Field baseAddresses = {};
    uint32_t slot = 0; // of a module in its chassis
};

// A counter on the card, and the moment to which the kernel refers its time stamps: the counter's value and
// the host's time in microseconds, 64 bits each.
struct TimeModel {
    double ticksPerSecond = 0;
    uint32_t rate = 0;    // where the block says how many they are, when a driver can change that
    uint32_t counter = 0; // register
    uint32_t originTicks = 0;
    uint32_t originTime = 0;
};

// Events that the kernel counts in successive words.
struct EventWords {
    EventId first;
    uint32_t count = 1;
};

// Where a device node shows its parts to `mmap`.
constexpr uint64_t kBlockOffset = 0;
constexpr uint64_t kWindowOffset = 0x100000;
constexpr uint64_t kRingOffset = 0x200000;

// How a card makes one of its modules: its class and its data sheet, as in `module<AnalogInput, kInputs>`.
using MakeModule = std::unique_ptr<Module> (*)(Card& card);

template <class Kind, const auto&... models>
std::unique_ptr<Module> module(Card& card)
{
    return std::make_unique<Kind>(card, models...);
}

struct Family {
    const char* driver; // the plug-in that serves it
    std::initializer_list<Product> products;

    uint32_t blockSize;
    BlockHead head;

    uint32_t registerPages = 0; // before the mailbox; a USB module has no register window
    uint32_t registersAt = 0;   // in the first of them, where the card's base addresses do not fill a page
    uint32_t mailboxData = 16;  // where the data of a write to the card stand in the mailbox
    Field watchdog = {};        // outputs that the watchdog drives; a pattern as long and a time follow
    TimeModel time = {};
    uint32_t eventWords = 0;
    std::initializer_list<EventWords> events = {};
    std::initializer_list<MakeModule> modules = {};
    // Fills in what else the kernel driver finds in a card that has just got power.
    void (*powerUp)(Card& card) = nullptr;
    // What a module answers to a control transfer over USB, in the request's block.
    void (*controlTransfer)(Card& card, const Request& request) = nullptr;
};

// Every family, and the one that a product belongs to; null when none does.
ZEL_EXPORT std::span<const Family* const> families();
ZEL_EXPORT const Family* familyOf(uint32_t productId);

} // namespace sim

#endif
