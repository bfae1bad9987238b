#include "cscl/base/event_link.h"

#include <utility>

#include "cscl/base/event_monitor.h"
#include "user/guarded.h"

void EventLink::open(DaqDevModule& device, DaqModule* module, const std::function<bool()>& isWanted)
{
    const std::lock_guard lock(m_mutex);
    if (isWanted()) {
        m_device = &device;
        m_module = module;
    }
}

bool EventLink::close()
{
    bool hasEnded = true;
    withdrawAll();
    do {
        hasEnded = KernEventMonitor::AwaitCalls(call, this);
    } while (withdrawAll()); // a handler has opened the link again
    return hasEnded;
}

// False when the link was closed already.
bool EventLink::withdrawAll()
{
    const std::lock_guard lock(m_mutex);
    for (const auto& [event, purposes] : m_purposes) {
        KernEventMonitor::Unregister(m_device->getNumber(), event, call, this);
    }
    m_purposes.clear();
    return std::exchange(m_device, nullptr) != nullptr;
}

void EventLink::whenQuiet(std::function<void()> action)
{
    std::unique_lock lock(m_mutex);
    if (m_calls != 0) {
        m_whenQuiet.push_back(std::move(action));
        return;
    }
    lock.unlock();
    action();
}

ErrorCode EventLink::listen(EventId event, EventPurpose purpose)
{
    const std::lock_guard lock(m_mutex);
    if (!m_device) {
        return ErrorFuncNotInited;
    }
    HANDLE handle = nullptr;
    (isDeviceEvent(event) ? m_device : m_module)->EventGetHandle(event, handle);
    if (!handle) {
        return ErrorEventNotSpted;
    }
    return guarded([&] {
        m_purposes[event] |= purpose;
        return KernEventMonitor::Register(m_device->getNumber(), handle, event, call, this);
    });
}

bool EventLink::withdraw(EventId event, EventPurpose purpose)
{
    const std::lock_guard lock(m_mutex);
    const auto entry = m_purposes.find(event);
    if (entry == m_purposes.end() || !(entry->second & purpose)) {
        return false;
    }
    entry->second &= ~purpose;
    if (entry->second == 0) {
        m_purposes.erase(entry);
        KernEventMonitor::Unregister(m_device->getNumber(), event, call, this);
    }
    return true;
}

void EventLink::stop(EventId event, EventPurpose purpose)
{
    if (withdraw(event, purpose)) {
        await(event);
    }
}

void EventLink::await(EventId event)
{
    KernEventMonitor::AwaitCalls(call, this, event);
}

ErrorCode EventLink::startRun(const std::function<ErrorCode()>& start)
{
    const uint64_t before = m_lastOfFormerRun.exchange(UINT64_MAX); // all, until the last one is known
    std::unique_lock lock(m_mutex);
    m_lastOfFormerRun = m_device ? KernEventMonitor::LastSignal(m_device->getNumber()) : 0;
    lock.unlock();
    const ErrorCode result = start();
    if (ZelFailed(result)) {
        m_lastOfFormerRun = before;
    }
    return result;
}

bool EventLink::isOfFormerRun() const
{
    return KernEventMonitor::DispatchedSignal() <= m_lastOfFormerRun;
}

void EventLink::call(EventId event, void* link)
{
    EventLink& self = *static_cast<EventLink*>(link);
    std::unique_lock lock(self.m_mutex);
    const auto entry = self.m_purposes.find(event);
    if (entry == self.m_purposes.end()) {
        return;
    }
    const int purposes = entry->second;
    self.m_calls++;
    lock.unlock();

    guarded([&] { self.m_hear(event, purposes); });

    lock.lock();
    std::vector<std::function<void()>> due;
    if (--self.m_calls == 0) {
        due.swap(self.m_whenQuiet);
    }
    lock.unlock();
    for (const auto& action : due) {
        guarded(action);
    }
}
