#include "drivers/common/device/x_thread.h"

#include <algorithm>
#include <exception>

#include "user/platform.h"

namespace {

constexpr uint32_t kLongestPause = 10; // milliseconds between two looks whether to stop

} // namespace

bool XThread::start(std::function<void()> procedure)
{
    if (m_running) { // before the lock, which a caller of `join` holds while the worker runs
        return false;
    }
    const std::lock_guard hold(m_lock);
    if (m_running) {
        return false;
    }
    if (m_thread.joinable()) {
        m_thread.join();
    }
    m_stopping = false;
    m_running = true;
    try {
        m_thread = std::thread([this, procedure = std::move(procedure)] { run(procedure); });
    } catch (const std::exception&) { // no thread, or no memory for one
        m_running = false;
        return false;
    }
    return true;
}

void XThread::join()
{
    const std::lock_guard hold(m_lock);
    if (m_thread.joinable()) {
        m_thread.join();
    }
}

void XThread::stop()
{
    askToStop(); // for a run that another caller waits for already
    const std::lock_guard hold(m_lock);
    askToStop(); // for one that has started since
    if (m_thread.joinable()) {
        m_thread.join();
    }
}

bool XThread::pause(uint32_t milliseconds) const
{
    while (milliseconds != 0 && !m_stopping) {
        const uint32_t step = std::min(milliseconds, kLongestPause);
        zelPlatform.pause(step * 1000);
        milliseconds -= step;
    }
    return !m_stopping;
}

void XThread::run(const std::function<void()>& procedure)
{
    m_id = std::this_thread::get_id();
    try {
        procedure();
    } catch (...) { // it has ended early, and shall not end the program
    }
    m_id = std::thread::id();
    m_running = false;
}
