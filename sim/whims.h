// What a kernel driver may do, and the simulated one does only when a test asks for it. Programs have to do
// right with all of it.
//
//     sim::Kernel kernel;
//     kernel.whims().choose({sim::Whim::LateEnds, sim::Whim::Interruptions});
//     kernel.plugIn(0x812);
#ifndef ZELK_SIM_WHIMS_H
#define ZELK_SIM_WHIMS_H

#include <stdint.h>

#include <chrono>
#include <functional>
#include <map>
#include <random>
#include <set>
#include <thread>

#include "zelk_types.h"

namespace sim {

enum class Whim {
    LateEnds,        // the state of a run goes on to say `Running` when the run has ended
    LateSignals,     // events are heard late, and in another order
    RepeatedSignals, // events are heard once more, when nothing has happened
    NoPresets,       // a setting that nobody has made is 0
    LateNodes,       // a module that has come back can't be opened at once
    LateService,     // a module that has come back refuses its first requests
    Interruptions,   // a signal to the process ends a request
};

class ZEL_EXPORT Whims {
public:
    // Before cards are plugged in. The same seed gives the same delays.
    void choose(std::set<Whim> whims, uint64_t seed = 1);
    bool has(Whim whim) const { return m_chosen.contains(whim); }

    // What is late is so by some milliseconds of real time, whether the machine's clock stands still or not.
    enum Late { Signals, States }; // repeated signals, and all that a driver waits for by asking again
    bool isLate(Late what) const;
    void settle(Late what) const; // returns when nothing of that is late

    // For the machine, which is locked meanwhile.
    void delay(Late what, std::function<void()> action);
    bool interrupts(); // the request that comes now

private:
    using Clock = std::chrono::steady_clock;

    void work(const std::stop_token& end);

    std::set<Whim> m_chosen;
    std::mt19937_64 m_random;
    std::multimap<Clock::time_point, std::pair<Late, std::function<void()>>> m_delayed;
    std::jthread m_worker;
};

} // namespace sim

#endif
