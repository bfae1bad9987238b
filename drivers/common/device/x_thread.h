// A worker of a module: a calibration, a download. It is never cancelled: it ends by itself soon after it
// was asked to, because all its waiting is done with `pause`.
#ifndef X_THREAD_H
#define X_THREAD_H

#include <atomic>
#include <functional>
#include <mutex>
#include <thread>

class XThread {
public:
    XThread() = default;
    XThread(const XThread&) = delete;
    XThread& operator=(const XThread&) = delete;
    ~XThread() { stop(); }

    // False when the last run has not ended yet or the system has no thread to give.
    bool start(std::function<void()> procedure);

    // Asks the worker to stop and returns at once: for callers that hold a lock which the worker takes.
    void askToStop() { m_stopping = true; }
    // Waits until the worker has ended. The caller holds no such lock.
    void join();
    void stop(); // both

    bool running() const { return m_running; }
    bool isThisThread() const { return m_id == std::this_thread::get_id(); }

    // For the worker
    bool stopping() const { return m_stopping; }
    // Waits, and answers false as soon as it shall stop.
    bool pause(uint32_t milliseconds) const;

private:
    void run(const std::function<void()>& procedure);

    std::mutex m_lock; // for `m_thread`
    std::thread m_thread;
    std::atomic<bool> m_running = false;
    std::atomic<bool> m_stopping = false;
    std::atomic<std::thread::id> m_id = {};
};

#endif
