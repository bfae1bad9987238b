// One simulated card: the memory it shares with its driver, its registers and its answers to requests.
#ifndef ZELK_SIM_CARD_H
#define ZELK_SIM_CARD_H

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "sim/chassis.h"
#include "sim/clock.h"
#include "sim/family.h"
#include "sim/memory.h"
#include "sim/whims.h"
#include "zelkctrl.h"

namespace sim {

// Where a card stands among the others of the machine.
struct Place {
    int32_t number; // the device number
    uint32_t boardId;
    uint32_t slot; // in the chassis, from 1 on; 0 for what needs none
    Chassis* chassis;
};

class ZEL_EXPORT Card {
public:
    Card(Place place, const Family& family, const Product& product, Clock& clock, Whims& whims);
    Card(const Card&) = delete;
    Card& operator=(const Card&) = delete;

    const int32_t number; // the device number
    const uint32_t slot;
    Chassis* const chassis; // null for what needs none
    const std::string path;
    const Family& family;
    const Product& product;
    Clock& clock;
    Whims& whims;

    Memory block;        // what the kernel shares with the driver
    Registers registers; // the register window; none on a USB module
    Registers mailbox;   // the command mailbox behind it

    // The card's module of a kind; null when it has none.
    template <class Kind>
    Kind* module() const
    {
        for (const auto& each : m_modules) {
            if (auto* found = dynamic_cast<Kind*>(each.get())) {
                return found;
            }
        }
        return nullptr;
    }

    // What was written through the mailbox, by address, other than firmware: the private region.
    std::map<uint32_t, std::vector<uint8_t>> flash;
    bool mailboxHangs = false; // commands stay busy for ever
    bool watchdogFired = false;
    uint64_t requestTime = 0; // microseconds that pass with each request

    // The requests of this number so far, the refused ones included. Once time runs by itself, programs may
    // go on for ever, and only the latest ones are kept.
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

    // Whether the driver has yet to acknowledge an event; a new run begins without those of the last one.
    bool isPending(EventId event) const;
    void forgetPending(EventId event);

    // A module that is pulled out keeps its device number. It comes back with its settings lost.
    void unplug();
    void replug();
    bool present() const { return m_present; }

    // Wires the terminals as on the bench where unchanged programs find their cards.
    void joinBench();

    // For its modules
    // Gives a setting the value that it has until a driver sends another one.
    template <class T>
    void preset(uint32_t offset, T value)
    {
        block.set(offset, whims.has(Whim::NoPresets) ? T{} : value);
    }
    // The state of a run, by its word in the block.
    ControlState runState(uint32_t word) const;
    void setRunState(uint32_t word, ControlState state);
    void countEvents(uint32_t firstWord, std::initializer_list<EventWords> events);
    // Notes which value of the card's counter belongs to which time of the host.
    void synchronizeTime();
    uint64_t ticksAt(uint64_t time) const; // of the card's counter
    double routedTimeBase() const;         // Hz; what a module in a chassis divides for its clocks
    std::optional<uint32_t> routeOf(Endpoint endpoint) const; // the line that a driver has asked for

private:
    friend class Kernel;

    struct Answer {
        Handler handler;
        size_t argumentSize;
    };

    void powerUp();
    // What the device node shows to `mmap` at an offset; null when there is nothing.
    const MemoryFile* fileAt(uint64_t offset) const;
    void tick();
    void unmapped(const void* address, size_t length);
    void signalPlugAndPlay(const char* change);
    bool hesitates(Whim whim);
    int request(uint32_t number, uintptr_t argument);
    size_t argumentSize(uint32_t request, uintptr_t argument) const;
    int serve(const Request& request);
    int accessRegisters(const Request& request);
    int commandWatchdog(const Request& request);
    void answerMailbox(uint32_t command);
    bool runMailboxCommand(uint32_t command);

    std::unique_ptr<MemoryFile> m_blockFile; // its descriptor is the device node
    std::unique_ptr<MemoryFile> m_window;    // registers and mailbox; null for a USB module
    uint32_t m_boardId;
    bool m_present = true;
    std::map<Whim, bool> m_hesitations; // of a module that has come back; true: somebody has met it
    std::set<uint32_t> m_hiddenEnds; // the states of runs that have ended, and the block does not say so yet
    std::map<Endpoint, uint32_t> m_routes; // until the module loses its power
    uint64_t m_signalFilter = 0;           // of the chassis, as programs set it
    std::deque<Request> m_requests;
    std::set<uint32_t> m_refused;
    std::map<uint32_t, Answer> m_answers;
    std::multimap<EventId, uint32_t> m_events; // to the handles registered for each
    std::map<EventId, uint32_t> m_eventWords;  // where the block counts them
    std::vector<std::unique_ptr<Module>> m_modules;
};

// A module that only some products of a family have, as in `only<module<AnalogInput, kInputs>, 0x854>`.
template <MakeModule make, uint32_t... products>
std::unique_ptr<Module> only(Card& card)
{
    return ((card.product.id == products) || ...) ? make(card) : nullptr;
}

} // namespace sim

#endif
