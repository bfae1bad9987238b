// A simulated machine for tests and demonstrations: cards that drivers open, map and command as if they
// were real.
//
//     sim::Kernel kernel;                          // the libraries now see this machine
//     sim::Card& card = kernel.plugIn(0x812);      // a KX-679, with its row in the device table
//     card.signal(EvtPropertyChanged);
//     EXPECT_EQ(card.requests(IOCTL_AI_SET_CH).size(), 1u);
//
// Everything may be called from any thread. Handlers run while the machine is locked: they must not wait
// for another thread.
#ifndef ZELK_SIM_KERNEL_H
#define ZELK_SIM_KERNEL_H

#include <memory>
#include <string>
#include <thread>
#include <vector>

#include "sim/card.h"
#include "sim/ethercat/master.h"

namespace sim {

// There is one at a time. Without a kernel every call reaches the real machine, save for event objects, which
// outlive the kernel.
class ZEL_EXPORT Kernel {
public:
    Kernel();
    ~Kernel();
    Kernel(const Kernel&) = delete;
    Kernel& operator=(const Kernel&) = delete;

    // Adds a card of a known product, with the lowest free device number, and the next board id of its model.
    // A module of the modular line goes into the next slot of the chassis with this key, and its board id
    // tells both. The card lives as long as the kernel.
    Card& plugIn(uint32_t productId, uint32_t chassis = 0);
    // Adds a remote module at the end of the EtherCAT master's bus.
    ethercat::Slave& hangOnBus(uint32_t productId);
    ethercat::Master& master() { return m_master; }

    // The kernel driver is punctual and keeps its word, unless a test asks for another one.
    Whims& whims() { return m_whims; }

    // Lets time pass, and the cards do what is due in it.
    void advance(uint64_t microseconds);
    // From now on time runs as it really does, and the cards go on by themselves.
    void run();

    // A driver's pauses take no time. `handler` runs in place of each, on the thread that pauses and with the
    // machine not locked: it may wait.
    void onPause(std::function<void(uint32_t microseconds)> handler);

    const std::vector<std::unique_ptr<Card>>& cards() const { return m_cards; }
    const std::string& folder() const { return m_folder; } // a private one for temporary files

private:
    struct Calls;

    int32_t nextNumber() const;
    void tick();

    std::string m_folder;
    int m_folderLock = -1; // a descriptor, held while the machine runs
    std::string m_database;
    Clock m_clock;
    std::map<uint32_t, Chassis> m_chassis;
    std::vector<std::unique_ptr<Card>> m_cards;
    ethercat::Master m_master{m_clock};
    std::function<void(uint32_t)> m_pauseHandler;
    std::jthread m_ticks; // ends before the cards go
    Whims m_whims;        // likewise
};

} // namespace sim

#endif
