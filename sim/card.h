// One simulated card: the memory it shares with its driver, its registers and its answers to requests.
#ifndef ZELK_SIM_CARD_H
#define ZELK_SIM_CARD_H

#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "sim/analog_input.h"
#include "sim/clock.h"
#include "sim/family.h"
#include "sim/memory.h"
#include "zelkctrl.h"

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

class ZEL_EXPORT Card {
public:
    Card(int32_t number, const Family& family, const Product& product, Clock& clock);
    Card(const Card&) = delete;
    Card& operator=(const Card&) = delete;

    const int32_t number; // its device number
    const std::string path;
    const Family& family;
    const Product& product;
    Clock& clock;

    Memory block;        // what the kernel shares with the driver
    Registers registers; // the register window; none on a USB module
    Registers mailbox;   // the command mailbox behind it

    std::unique_ptr<AnalogInput> analogInput; // null when it has none

    // What was written through the mailbox, by address: firmware, the private region.
    std::map<uint32_t, std::vector<uint8_t>> flash;
    bool watchdogFired = false;
    // Registers that a USB module shows through commands of its controller, by number.
    std::map<uint32_t, uint32_t> controllerRegisters;

    // The requests of this number so far, the refused ones included.
    std::vector<Request> requests(uint32_t request) const;
    void forgetRequests();

    // Lets requests of this number fail from now on.
    void refuse(uint32_t request);
    // Answers requests of this number in place of the card's own behaviour; the handler returns 0 or an
    // errno. `argumentSize` is the size of the block that comes with a request whose own is not known here.
    using Handler = std::function<int(const Request&)>;
    void answer(uint32_t request, Handler handler, size_t argumentSize = 0);

    // Lets an event happen: counts it in the shared block and signals the handles registered for it.
    void signal(EventId event);

    // A module that is pulled out keeps its device number. It comes back with its settings lost.
    void unplug();
    void replug();
    bool present() const { return m_present; }

private:
    friend class ClockedInput;
    friend class Kernel;

    struct Answer {
        Handler handler;
        size_t argumentSize;
    };

    void powerUp();
    // What the device node shows to `mmap` at an offset; null when there is nothing.
    const MemoryFile* fileAt(uint64_t offset) const;
    void synchronizeTime();
    uint64_t ticksAt(uint64_t time) const; // of the card's counter
    void signalPlugAndPlay(const char* change);
    int request(uint32_t number, uintptr_t argument);
    int serve(const Request& request);
    int accessRegisters(const Request& request);
    int commandWatchdog(const Request& request);
    void runMailboxCommand(uint32_t command);

    std::unique_ptr<MemoryFile> m_blockFile; // its descriptor is the device node
    std::unique_ptr<MemoryFile> m_window;    // registers and mailbox; null for a USB module
    bool m_present = true;
    uint64_t m_signalFilter = 0; // of the chassis, as programs set it
    std::vector<Request> m_requests;
    std::set<uint32_t> m_refused;
    std::map<uint32_t, Answer> m_answers;
    std::multimap<EventId, uint32_t> m_events; // to the handles registered for each
};

} // namespace sim

#endif
