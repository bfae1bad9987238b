// Wakes threads that wait for something to happen on a device.
#ifndef CSCL_SIGNAL_H
#define CSCL_SIGNAL_H

#include <stdint.h>

#include <chrono>
#include <condition_variable>
#include <mutex>

// A waiter notes `count`, looks whether it has to wait at all, and then waits for a later signal: none is
// lost.
class Signal {
public:
    using Clock = std::chrono::steady_clock;

    void set()
    {
        const std::lock_guard lock(m_mutex);
        m_count++;
        m_changed.notify_all();
    }

    uint32_t count()
    {
        const std::lock_guard lock(m_mutex);
        return m_count;
    }

    // Returns at the next signal after `seen`, and every now and then without one, since what a waiter needs
    // may come without a signal. False once `end` has passed.
    bool wait(uint32_t seen, Clock::time_point end)
    {
        constexpr auto kLongestWait = std::chrono::milliseconds(100);
        std::unique_lock lock(m_mutex);
        m_changed.wait_until(lock, std::min(end, Clock::now() + kLongestWait),
                             [&] { return m_count != seen; });
        return m_count != seen || Clock::now() < end;
    }

private:
    std::mutex m_mutex;
    std::condition_variable m_changed;
    uint32_t m_count = 0;
};

#endif
