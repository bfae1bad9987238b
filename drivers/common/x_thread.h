// A worker of a module: a calibration, a download. It is never cancelled: it ends by itself soon after it
// was asked to, because all its waiting is done with `pause`.
#ifndef X_THREAD_H
#define X_THREAD_H

#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>

class XThread {
public:
    XThread() = default;
    XThread(const XThread&) = delete;
    XThread& operator=(const XThread&) = delete;
    ~XThread(); // asks the worker to stop and waits until it has ended

    // False when the last run has not ended yet or the system has no thread to give.
    bool start(std::function<void()> procedure);

    // Asks the worker to stop and gives it a moment. False when it is still busy then; it will end.
    bool stop();

    bool running() const;

    // For the worker: waits, and answers false as soon as it shall stop.
    bool pause(uint32_t milliseconds);

private:
    void run(const std::function<void()>& procedure);

    mutable std::mutex m_lock;
    std::condition_variable m_changed;
    std::thread m_thread;
    bool m_running = false;
    bool m_stopping = false;
};

#endif
