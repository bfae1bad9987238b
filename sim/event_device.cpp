#include "sim/event_device.h"

#include <errno.h>
#include <fcntl.h>

#include <algorithm>
#include <utility>

#include "linux/ioctls.h"
#include "sim/machine_lock.h"
#include "user/zelutil.h"

namespace sim {

struct EventDevice::WaitBlock {
    int32_t result; // index of the signalled event, or one of the codes below
    uint32_t timeout;
    uint32_t waitAll;
    uint32_t count;
    uint64_t handles;
};

// A thread that waits for events. When it ends, nothing more comes from it.
struct EventDevice::Listener {
    Listener()
    {
        const std::lock_guard lock(get().m_mutex);
        setBusy(true);
        get().m_listeners++;
    }
    ~Listener()
    {
        const std::lock_guard lock(get().m_mutex);
        setBusy(false);
        get().m_listeners--;
    }

    void setBusy(bool isBusy)
    {
        EventDevice& device = get();
        device.m_busyListeners += int(isBusy) - int(std::exchange(m_isBusy, isBusy));
        device.m_listening.notify_all();
    }

private:
    bool m_isBusy = false;
};

namespace {

constexpr int32_t kTimedOut = -1;
constexpr int32_t kBadHandle = -22;

struct NamedEventBlock {
    char name[EVENT_NAME_LEN_MAX + 1];
    uint32_t handle;
};

int failWith(int error)
{
    errno = error;
    return -1;
}

} // namespace

EventDevice& EventDevice::get()
{
    static EventDevice& device = *new EventDevice;
    return device;
}

int EventDevice::open()
{
    return m_node.open(O_RDWR);
}

bool EventDevice::owns(int descriptor) const
{
    return m_node.isBehind(descriptor);
}

int EventDevice::request(unsigned long number, uintptr_t argument)
{
    switch (number) {
    case IOCTL_KLIB_CREATE_EVENT:
        *reinterpret_cast<uint32_t*>(argument) = create("");
        return 0;
    case IOCTL_KLIB_CREATE_EVENT_NAMED: {
        auto& block = *reinterpret_cast<NamedEventBlock*>(argument);
        block.handle = create(std::string(block.name, strnlen(block.name, sizeof block.name)));
        return 0;
    }
    case IOCTL_KLIB_CLOSE_EVENT:
        return close(uint32_t(argument));
    case IOCTL_KLIB_SET_EVENT:
        return set(uint32_t(argument), true);
    case IOCTL_KLIB_RESET_EVENT:
        return set(uint32_t(argument), false);
    case IOCTL_KLIB_WAIT_EVENT:
        return wait(*reinterpret_cast<WaitBlock*>(argument));
    default:
        return failWith(ENOTTY);
    }
}

uint32_t EventDevice::create(const std::string& name)
{
    std::lock_guard lock(m_mutex);
    if (!name.empty()) {
        for (auto& [handle, event] : m_events) {
            if (event.name == name) {
                event.users++;
                return handle;
            }
        }
    }
    m_events[++m_lastHandle].name = name;
    return m_lastHandle;
}

int EventDevice::close(uint32_t handle)
{
    std::lock_guard lock(m_mutex);
    auto event = m_events.find(handle);
    if (event == m_events.end()) {
        return failWith(EINVAL);
    }
    if (--event->second.users == 0) {
        m_events.erase(event);
        m_changed.notify_all();
    }
    return 0;
}

int EventDevice::set(uint32_t handle, bool signalled)
{
    std::lock_guard lock(m_mutex);
    auto event = m_events.find(handle);
    if (event == m_events.end()) {
        return failWith(EINVAL);
    }
    event->second.signalled = signalled;
    m_signals += signalled;
    std::erase(m_held, handle);
    m_changed.notify_all();
    return 0;
}

bool EventDevice::signal(uint32_t handle)
{
    std::unique_lock lock(m_mutex);
    if (m_holds && m_events.contains(handle)) {
        if (std::ranges::count(m_held, handle) == 0) {
            m_held.push_back(handle);
        }
        return true;
    }
    lock.unlock();
    return set(handle, true) == 0;
}

void EventDevice::holdSignals(bool hold)
{
    {
        const std::lock_guard lock(m_mutex);
        m_holds = hold;
    }
    while (!hold && letThrough()) {
    }
}

bool EventDevice::letThrough()
{
    std::unique_lock lock(m_mutex);
    if (m_held.empty()) {
        return false;
    }
    const uint32_t handle = m_held.front();
    m_held.erase(m_held.begin());
    lock.unlock();
    set(handle, true);
    return true;
}

uint64_t EventDevice::awaitListeners()
{
    std::unique_lock lock(m_mutex);
    m_listening.wait(lock, [this] {
        return m_busyListeners == 0 &&
               std::ranges::none_of(m_waits, [this](const WaitBlock* wait) { return isSignalled(*wait); });
    });
    return m_signals;
}

bool EventDevice::isSignalled(const WaitBlock& block) const
{
    const auto* handles = reinterpret_cast<const uint32_t*>(uintptr_t(block.handles));
    return std::any_of(handles, handles + block.count, [this](uint32_t handle) {
        const auto event = m_events.find(handle);
        return event != m_events.end() && event->second.signalled;
    });
}

void EventDevice::signalNamed(const std::string& name)
{
    std::lock_guard lock(m_mutex);
    for (auto& [handle, event] : m_events) {
        if (event.name == name) {
            event.signalled = true;
        }
    }
    m_changed.notify_all();
}

bool EventDevice::has(uint32_t handle) const
{
    std::lock_guard lock(m_mutex);
    return m_events.contains(handle);
}

size_t EventDevice::count() const
{
    std::lock_guard lock(m_mutex);
    return m_events.size();
}

// A wait that ends takes its event back to the quiet state, so that each signal wakes one waiter.
int EventDevice::wait(WaitBlock& block)
{
    const auto* handles = reinterpret_cast<const uint32_t*>(uintptr_t(block.handles));
    const auto deadline = std::chrono::steady_clock::now() + std::chrono::milliseconds(block.timeout);

    const auto poll = [&] {
        uint32_t signalled = 0;
        for (uint32_t i = 0; i < block.count; i++) {
            auto event = m_events.find(handles[i]);
            if (event == m_events.end()) {
                block.result = kBadHandle;
                return true;
            }
            if (event->second.signalled) {
                signalled++;
                if (!block.waitAll) {
                    event->second.signalled = false;
                    block.result = int32_t(i);
                    return true;
                }
            }
        }
        if (signalled < block.count || block.count == 0) {
            return false;
        }
        for (uint32_t i = 0; i < block.count; i++) {
            m_events[handles[i]].signalled = false;
        }
        block.result = 0;
        return true;
    };

    std::unique_lock lock(m_mutex);
    if (block.timeout == 0) { // who only asks is no listener, and nothing is held back from him
        for (uint32_t i = 0; i < block.count; i++) {
            if (std::erase(m_held, handles[i]) != 0) {
                m_events[handles[i]].signalled = true;
            }
        }
        block.result = poll() ? block.result : kTimedOut;
        return block.result < 0 ? failWith(EINVAL) : 0;
    }
    lock.unlock();
    thread_local Listener listener;
    lock.lock();
    m_waits.push_back(&block);
    listener.setBusy(false);
    if (block.timeout == INFINITE) {
        m_changed.wait(lock, poll);
    } else if (!m_changed.wait_until(lock, deadline, poll)) {
        block.result = kTimedOut;
    }
    std::erase(m_waits, &block);
    listener.setBusy(true);
    lock.unlock();

    // Cards signal amid a tick. Programs hear of it when all of it has happened.
    const MachineLock tickIsOver;
    return block.result < 0 ? failWith(EINVAL) : 0;
}

} // namespace sim
