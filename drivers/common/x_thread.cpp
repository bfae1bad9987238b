#include "drivers/common/x_thread.h"

#include <system_error>

namespace {

constexpr std::chrono::milliseconds kTimeToStop(100);

} // namespace

XThread::~XThread()
{
    stop();
    if (m_thread.joinable()) {
        m_thread.join();
    }
}

bool XThread::start(std::function<void()> procedure)
{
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
    } catch (const std::system_error&) {
        m_running = false;
    }
    return m_running;
}

bool XThread::stop()
{
    std::unique_lock hold(m_lock);
    m_stopping = true;
    m_changed.notify_all();
    return m_changed.wait_for(hold, kTimeToStop, [this] { return !m_running; });
}

bool XThread::running() const
{
    const std::lock_guard hold(m_lock);
    return m_running;
}

bool XThread::pause(uint32_t milliseconds)
{
    std::unique_lock hold(m_lock);
    return !m_changed.wait_for(hold, std::chrono::milliseconds(milliseconds), [this] { return m_stopping; });
}

void XThread::run(const std::function<void()>& procedure)
{
    try {
        procedure();
    } catch (...) { // it has ended early, and shall not end the program
    }
    const std::lock_guard hold(m_lock);
    m_running = false;
    m_changed.notify_all();
}
