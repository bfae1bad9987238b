// The time of the simulated machine. It stands still until something takes time: scans that a test asks for,
// or `Kernel::advance`. A demonstration lets it run with the real one.
#ifndef ZELK_SIM_CLOCK_H
#define ZELK_SIM_CLOCK_H

#include <stdint.h>

#include <algorithm>
#include <chrono>

namespace sim {

// Times are microseconds, as `CLOCK_MONOTONIC` counts them.
class Clock {
public:
    uint64_t now() const { return m_running && !m_held ? monotonic() : m_time; }
    double seconds() const { return double(now() - m_start) * 1e-6; } // since the machine started

    void advance(uint64_t microseconds) { m_time += microseconds; }
    void reach(uint64_t time) { m_time = std::max(m_time, time); }

    void run() { m_running = true; }
    bool running() const { return m_running; }

    // Between the two, time stands still: what the cards do in a tick is of one moment.
    void hold()
    {
        m_time = now();
        m_held = true;
    }
    void letGo() { m_held = false; }

private:
    static uint64_t monotonic()
    {
        const auto time = std::chrono::steady_clock::now().time_since_epoch();
        return uint64_t(std::chrono::duration_cast<std::chrono::microseconds>(time).count());
    }

    const uint64_t m_start = monotonic();
    uint64_t m_time = m_start;
    bool m_running = false;
    bool m_held = false;
};

} // namespace sim

#endif
