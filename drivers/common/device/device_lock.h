// The lock of a device, which a thread may take again that holds it already.
//
// Whoever waits is next. Else a thread that makes one request after the other would leave the others nothing,
// since it is back before they have woken up.
#ifndef DEVICE_LOCK_H
#define DEVICE_LOCK_H

#include <sys/single_threaded.h>

#include <atomic>
#include <mutex>
#include <thread>

class DeviceLock {
public:
    void lock()
    {
        const std::thread::id caller = std::this_thread::get_id();
        if (m_owner.load(std::memory_order_relaxed) != caller) {
            if (__libc_single_threaded) {
                m_lock.lock(); // costs less than `try_lock` then
            } else if (m_waiting != 0 || !m_lock.try_lock()) {
                m_waiting++;
                const std::lock_guard turn(m_turn);
                m_lock.lock();
                m_waiting--;
            }
            m_owner.store(caller, std::memory_order_relaxed);
        }
        m_depth++;
    }

    void unlock()
    {
        if (--m_depth == 0) {
            m_owner.store({}, std::memory_order_relaxed);
            m_lock.unlock();
        }
    }

private:
    std::mutex m_lock;
    std::mutex m_turn; // held by the next one
    std::atomic<uint32_t> m_waiting = 0;
    std::atomic<std::thread::id> m_owner; // none while it is free
    uint32_t m_depth = 0;
};

#endif
