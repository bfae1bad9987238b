#include "drivers/lumo300/plug_in/slave_monitor.h"

namespace lumo {

namespace {

// Milliseconds
constexpr uint32_t kFirstPause = 2000;
constexpr uint32_t kPause = 1000;
constexpr uint32_t kRetryPause = 10;

constexpr uint32_t kRetries = 10;

} // namespace

SlaveMonitor::~SlaveMonitor()
{
    m_thread.stop();
    for (const HANDLE event : m_events) {
        if (event) {
            CloseHandle(event);
        }
    }
}

ErrorCode SlaveMonitor::handle(EventId id, HANDLE& handle)
{
    handle = nullptr;
    if (!offers(id)) {
        return ErrorEventNotSpted;
    }
    const std::lock_guard hold(m_lock);
    if (!m_events[id]) {
        m_events[id] = CreateEvent(nullptr, 0, 0, nullptr);
    }
    if (!m_events[id]) {
        return ErrorMemoryNotEnough;
    }
    if (id != EvtPropertyChanged && !m_thread.running() && !m_thread.start([this] { watch(); })) {
        return ErrorMemoryNotEnough;
    }
    if (const HANDLE undone = m_events[m_present ? EvtDeviceRemoved : EvtDeviceReconnected]) {
        ResetEvent(undone);
    }
    handle = m_events[id];
    return Success;
}

void SlaveMonitor::watch()
{
    for (uint32_t pause = kFirstPause; m_thread.pause(pause); pause = kPause) {
        const bool running = isRunning();
        if (!running || !m_present) {
            m_device.noteAbsence();
        }
        if (running != m_present && (running || staysAway())) {
            report(running);
        }
    }
}

bool SlaveMonitor::isRunning() const
{
    const Slave& slave = m_device.slave;
    return LUMO3KIO_GetSlaveWorkingStatus(slave.handle, slave.id) == SLAVE_WORKING_STATUS_RUNNING;
}

// A lost frame or two is no removal.
bool SlaveMonitor::staysAway() const
{
    for (uint32_t retry = 0; retry < kRetries; retry++) {
        if (!m_thread.pause(kRetryPause) || isRunning()) {
            return false;
        }
    }
    return true;
}

void SlaveMonitor::report(bool present)
{
    const std::lock_guard hold(m_lock);
    m_present = present;
    if (const HANDLE event = m_events[present ? EvtDeviceReconnected : EvtDeviceRemoved]) {
        SetEvent(event);
    }
}

} // namespace lumo
