// The device node that keeps event objects. There is one for the whole life of the process, since threads
// that wait for events outlive every simulated machine.
#ifndef ZELK_SIM_EVENT_DEVICE_H
#define ZELK_SIM_EVENT_DEVICE_H

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "sim/memory.h"

namespace sim {

class ZEL_EXPORT EventDevice {
public:
    static EventDevice& get();

    int open();
    bool owns(int descriptor) const;
    // Answers as the system call does: -1 and errno on failure.
    int request(unsigned long number, uintptr_t argument);

    uint32_t create(const std::string& name); // without a name, always a new event
    bool has(uint32_t handle) const;          // until the last of its users has closed it
    bool signal(uint32_t handle);
    void signalNamed(const std::string& name); // when somebody holds it
    size_t count() const;

    // For a test that chooses when events are heard. While signals are held, each event that a card signals
    // waits until it is let through, in the order in which they came; false when none waits.
    void holdSignals(bool hold);
    bool letThrough();
    // Returns when the threads that wait for events have taken all that is signalled, and wait again. Tells
    // how many signals there have been.
    uint64_t awaitListeners();
    int listeners() const { return m_listeners; } // threads that have waited for events

private:
    struct Event {
        bool signalled = false;
        int users = 1; // a named event is shared by all who asked for it
        std::string name;
    };
    struct WaitBlock;
    struct Listener;

    EventDevice() = default;
    bool isSignalled(const WaitBlock& block) const;
    int close(uint32_t handle);
    int set(uint32_t handle, bool signalled);
    int wait(WaitBlock& block);

    MemoryFile m_node{1};
    mutable std::mutex m_mutex;
    std::condition_variable m_changed;
    std::map<uint32_t, Event> m_events;
    uint32_t m_lastHandle = 0;

    bool m_holds = false;
    std::vector<uint32_t> m_held;
    uint64_t m_signals = 0;
    std::vector<const WaitBlock*> m_waits;
    std::atomic<int> m_listeners = 0;
    int m_busyListeners = 0; // that have returned from a wait and not begun the next
    std::condition_variable m_listening;
};

} // namespace sim

#endif
