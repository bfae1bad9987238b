#include "tests/random/event_gate.h"

#include <algorithm>

#include "cscl/base/event_monitor.h"
#include "sim/event_device.h"
#include "tests/support/machine_fault.h"

// The first events of a device go to one thread each, which begin here.
EventGate::EventGate(int32_t deviceNumber)
    : m_deviceNumber(deviceNumber)
{
    MachineFault::install();
    for (HANDLE& marker : m_markers) {
        marker = CreateEvent(nullptr, false, false, nullptr);
        KernEventMonitor::Register(m_deviceNumber, marker, EvtPropertyChanged, hear, this);
    }
    awaitHandlers(m_markers);
    sim::EventDevice::get().holdSignals(true);
}

EventGate::~EventGate()
{
    sim::EventDevice::get().holdSignals(false);
    for (size_t i = 0; i < std::size(m_markers); i++) {
        KernEventMonitor::Unregister(m_deviceNumber, EvtPropertyChanged, hear, this);
    }
    KernEventMonitor::AwaitCalls(hear, this);
    std::ranges::for_each(m_markers, CloseHandle);
}

bool EventGate::open()
{
    constexpr int kEndless = 1000;
    sim::EventDevice& events = sim::EventDevice::get();
    for (int round = 0; round < kEndless; round++) {
        const bool isLast = !events.letThrough();
        const uint64_t signals = events.awaitListeners();
        awaitHandlers({m_markers, 1});
        if (isLast && events.awaitListeners() == signals + 1) {
            return true;
        }
    }
    return false;
}

void EventGate::settle()
{
    if (!KernEventMonitor::IsDispatcher()) {
        awaitHandlers({m_markers, 1});
    }
}

// The dispatcher takes events in the order in which its listeners have brought them.
void EventGate::awaitHandlers(std::span<const HANDLE> markers)
{
    std::ranges::for_each(markers, SetEvent);
    std::unique_lock lock(m_mutex);
    m_changed.wait(lock, [&] { return m_heard == markers.size(); });
    m_heard = 0;
}

void EventGate::hear(EventId, void* gate)
{
    auto& self = *static_cast<EventGate*>(gate);
    const std::lock_guard lock(self.m_mutex);
    self.m_heard++;
    self.m_changed.notify_all();
}
