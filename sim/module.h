// What a simulated card asks of each of its modules: analog input, analog output, digital lines, counters,
// calibration, flash. A kind of module has its files in `sim/modules/`, and a family lists those that it has.
//
// Modules are made in the order of that list, so a constructor finds the card's registers and the modules
// before it ready. Every hook is called with the machine locked.
#ifndef ZELK_SIM_MODULE_H
#define ZELK_SIM_MODULE_H

#include <errno.h>

#include <optional>
#include <vector>

#include "sim/memory.h"

namespace sim {

// A request that a driver sent to a card.
struct Request {
    uint32_t number;            // IOCTL_...
    uintptr_t argument;         // a value, or the address of a block
    std::vector<uint8_t> bytes; // that block as it was sent

    template <class T>
    T get(uint32_t offset) const
    {
        return Memory(const_cast<uint8_t*>(bytes.data()), bytes.size()).get<T>(offset);
    }

    // Writes into the driver's block.
    template <class T>
    void reply(uint32_t offset, T value) const
    {
        Memory(reinterpret_cast<uint8_t*>(argument), bytes.size()).set(offset, value);
    }
};

class ZEL_EXPORT Module {
public:
    Module() = default;
    Module(const Module&) = delete;
    Module& operator=(const Module&) = delete;
    virtual ~Module() = default;

    // The card has got power, at first or after it was unplugged, and a new block that holds zeros.
    virtual void powerUp() {}
    // The card was unplugged.
    virtual void powerDown() {}
    // The process has given memory back, which may be a ring that it had handed to the module.
    virtual void unmapped(const void* /*address*/, size_t /*length*/) {}

    // The size of the block that a request of this module points to; 0 for any other request.
    virtual size_t argumentSize(uint32_t /*request*/, uintptr_t /*argument*/) const { return 0; }
    // 0 or an errno. ENOTTY leaves the request to the other modules, and then to the card.
    virtual int serve(const Request&) { return ENOTTY; }
    // A command in the mailbox, whose arguments stand there too: whether it is accepted. No answer leaves it
    // to the others in the same way.
    virtual std::optional<bool> runMailboxCommand(uint32_t /*command*/) { return std::nullopt; }
    // What the device node shows to `mmap` at an offset of this module.
    virtual const MemoryFile* fileAt(uint64_t /*offset*/) const { return nullptr; }

    // Time has passed: does all that is due by the machine's clock.
    virtual void tick() {}

    // Wires the terminals as on the bench where unchanged programs find their cards.
    virtual void joinBench() {}
};

} // namespace sim

#endif
