#include "tests/random/event_gate.h"

#include "cscl/base/event_monitor.h"
#include "sim/event_device.h"
#include "tests/support/machine_fault.h"

namespace {

constexpr auto kLastEvent = EventId(INT32_MAX); // is heard after all that were signalled before

} // namespace

EventGate::EventGate(int32_t deviceNumber)
    : m_deviceNumber(deviceNumber)
{
    MachineFault::install();
    KernEventMonitor::Register(m_deviceNumber, m_marker, kLastEvent, hear, this);
    awaitHandlers(); // the device's thread begins here
    sim::EventDevice::get().holdSignals(true);
}

EventGate::~EventGate()
{
    sim::EventDevice::get().holdSignals(false);
    KernEventMonitor::Unregister(m_deviceNumber, kLastEvent, hear, this);
    KernEventMonitor::AwaitCalls(hear, this);
    CloseHandle(m_marker);
}

bool EventGate::letThrough()
{
    sim::EventDevice& events = sim::EventDevice::get();
    const bool isHeard = events.letThrough();
    const uint64_t signals = events.awaitListeners();
    awaitHandlers();
    return isHeard || events.awaitListeners() != signals + 1;
}

void EventGate::settle()
{
    if (!KernEventMonitor::IsDispatcher()) {
        awaitHandlers();
    }
}

// The dispatcher takes events in the order in which its listeners have brought them.
void EventGate::awaitHandlers()
{
    SetEvent(m_marker);
    std::unique_lock lock(m_mutex);
    m_changed.wait(lock, [this] { return m_isHeard; });
    m_isHeard = false;
}

void EventGate::hear(EventId, void* gate)
{
    auto& self = *static_cast<EventGate*>(gate);
    const std::lock_guard lock(self.m_mutex);
    self.m_isHeard = true;
    self.m_changed.notify_all();
}
