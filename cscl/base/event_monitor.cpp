#include "cscl/base/event_monitor.h"

#include <algorithm>
#include <assert.h>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <deque>
#include <map>
#include <memory>
#include <mutex>
#include <system_error>
#include <thread>
#include <vector>

// Threads may use what stands here until the process ends, so none of it is ever destroyed.
namespace {

template <class Function>
struct Callback {
    const EventId id;
    const Function function;
    void* const user;
    std::atomic<bool> removed = false; // for those who call the callbacks from a copy of the list
};

// In the order in which they were added.
template <class Function>
using Callbacks = std::vector<std::shared_ptr<Callback<Function>>>;

template <class Function>
bool matches(const Callback<Function>& callback, EventId id, Function function, void* user)
{
    return callback.id == id && callback.function == function && (!user || callback.user == user);
}

template <class Function>
auto findCallback(Callbacks<Function>& callbacks, EventId id, Function function, void* user)
{
    return std::ranges::find_if(callbacks,
                                [&](const auto& callback) { return matches(*callback, id, function, user); });
}

template <class Function>
void addCallback(Callbacks<Function>& callbacks, EventId id, Function function, void* user)
{
    if (findCallback(callbacks, id, function, user) == callbacks.end()) {
        callbacks.push_back(std::make_shared<Callback<Function>>(id, function, user));
    }
}

template <class Function>
bool removeCallback(Callbacks<Function>& callbacks, EventId id, Function function, void* user)
{
    const auto found = findCallback(callbacks, id, function, user);
    if (found == callbacks.end()) {
        return false;
    }
    (*found)->removed = true;
    callbacks.erase(found);
    return true;
}

constexpr auto kPauseAfterFailedWait = std::chrono::milliseconds(100);
constexpr auto kLongestWaitForListener = std::chrono::seconds(1); // only a broken event device needs it

// The events of one device number. Listener threads wait for them and queue what is signalled for the
// dispatcher thread, which calls the callbacks.
class DeviceMonitor {
public:
    bool add(HANDLE event, EventId id, KernCallback function, void* user);
    void remove(EventId id, KernCallback function, void* user);
    void removeAll(KernCallback function, void* user);

private:
    struct Listener {
        std::vector<HANDLE> events; // the first is its own and tells it that the list has changed
        uint64_t changes = 0;       // of the list
        uint64_t seenChanges = 0;   // by the thread
        std::thread thread;
    };
    struct Watch {
        Listener* listener;
        Callbacks<KernCallback> callbacks;
    };

    bool start(Listener& listener);
    void reportChange(Listener& listener);
    void listen(Listener& listener);
    void dispatch();
    void stopWatching(HANDLE event, std::unique_lock<std::mutex>& lock);
    bool waitForRunning(std::unique_lock<std::mutex>& lock);

    std::mutex m_mutex;
    std::map<HANDLE, Watch> m_watches;
    Listener m_listeners[3];
    std::deque<HANDLE> m_signalled; // each once
    std::condition_variable m_signal;
    std::thread m_dispatcher;
    std::shared_ptr<Callback<KernCallback>> m_running;
    std::condition_variable m_progress; // a callback has returned, or a listener has seen a change
};

bool DeviceMonitor::add(HANDLE event, EventId id, KernCallback function, void* user)
{
    std::lock_guard lock(m_mutex);
    const auto known = m_watches.find(event);
    if (known != m_watches.end()) {
        Callbacks<KernCallback>& callbacks = known->second.callbacks;
        addCallback(callbacks, callbacks.front()->id, function, user);
        return false;
    }
    Listener& listener = *std::ranges::min_element(
        m_listeners, {}, [](const Listener& candidate) { return candidate.events.size(); });
    if (listener.events.size() == MAXIMUM_WAIT_OBJECTS || !start(listener)) {
        return false;
    }
    Watch& watch = m_watches[event];
    watch.listener = &listener;
    addCallback(watch.callbacks, id, function, user);
    listener.events.push_back(event);
    reportChange(listener);
    return true;
}

void DeviceMonitor::remove(EventId id, KernCallback function, void* user)
{
    std::unique_lock lock(m_mutex);
    for (auto& [event, watch] : m_watches) {
        if (removeCallback(watch.callbacks, id, function, user)) {
            if (watch.callbacks.empty()) {
                stopWatching(event, lock);
            }
            break;
        }
    }
    // Also when it was removed before, by itself perhaps: it may be running still.
    if (m_running && matches(*m_running, id, function, user)) {
        waitForRunning(lock);
    }
}

void DeviceMonitor::removeAll(KernCallback function, void* user)
{
    const auto isTheirs = [&](const auto& callback) {
        return callback->function == function && callback->user == user;
    };
    const auto find = [&] {
        return std::ranges::find_if(m_watches, [&](const auto& watch) {
            return std::ranges::any_of(watch.second.callbacks, isTheirs);
        });
    };
    std::unique_lock lock(m_mutex);
    do {
        for (auto watch = find(); watch != m_watches.end(); watch = find()) {
            Callbacks<KernCallback>& callbacks = watch->second.callbacks;
            removeCallback(callbacks, callbacks.front()->id, function, user);
            if (callbacks.empty()) {
                stopWatching(watch->first, lock);
            }
        }
    } while (m_running && isTheirs(m_running) && waitForRunning(lock));
}

// False in the running callback itself, which can't wait for its own end.
bool DeviceMonitor::waitForRunning(std::unique_lock<std::mutex>& lock)
{
    if (std::this_thread::get_id() == m_dispatcher.get_id()) {
        return false;
    }
    m_progress.wait(lock, [this, running = m_running] { return m_running != running; });
    return true;
}

// Returns when no thread waits for the event any more, so that its owner may close it.
void DeviceMonitor::stopWatching(HANDLE event, std::unique_lock<std::mutex>& lock)
{
    Listener& listener = *m_watches[event].listener;
    m_watches.erase(event);
    std::erase(m_signalled, event);
    std::erase(listener.events, event);
    reportChange(listener);
    m_progress.wait_for(lock, kLongestWaitForListener,
                        [&, change = listener.changes] { return listener.seenChanges >= change; });
}

// Makes sure that the listener and the dispatcher run. After a failure the next event tries again.
bool DeviceMonitor::start(Listener& listener)
{
    if (listener.events.empty()) {
        HANDLE listChanged = CreateEvent(nullptr, false, false, nullptr);
        if (!listChanged) {
            return false;
        }
        listener.events.push_back(listChanged);
    }
    try {
        if (!m_dispatcher.joinable()) {
            m_dispatcher = std::thread([this] { dispatch(); });
        }
        if (!listener.thread.joinable()) {
            listener.thread = std::thread([this, &listener] { listen(listener); });
        }
        return true;
    } catch (const std::system_error&) {
        return false;
    }
}

void DeviceMonitor::reportChange(Listener& listener)
{
    listener.changes++;
    SetEvent(listener.events.front());
}

void DeviceMonitor::listen(Listener& listener)
{
    std::unique_lock lock(m_mutex);
    for (;;) {
        const std::vector<HANDLE> events = listener.events;
        listener.seenChanges = listener.changes;
        m_progress.notify_all();

        lock.unlock();
        const uint32_t index =
            WaitForMultipleObjects(uint32_t(events.size()), events.data(), false, INFINITE);
        if (index >= events.size()) {
            std::this_thread::sleep_for(kPauseAfterFailedWait);
        }
        lock.lock();

        if (index < events.size() && m_watches.contains(events[index]) &&
            std::ranges::find(m_signalled, events[index]) == m_signalled.end()) {
            m_signalled.push_back(events[index]);
            m_signal.notify_one();
        }
    }
}

void DeviceMonitor::dispatch()
{
    std::unique_lock lock(m_mutex);
    for (;;) {
        m_signal.wait(lock, [this] { return !m_signalled.empty(); });
        const Callbacks<KernCallback> callbacks = m_watches[m_signalled.front()].callbacks;
        m_signalled.pop_front();
        for (const auto& callback : callbacks) {
            if (callback->removed) {
                continue;
            }
            m_running = callback;
            lock.unlock();
            callback->function(callback->id, callback->user);
            lock.lock();
            m_running = nullptr;
            m_progress.notify_all();
        }
    }
}

DeviceMonitor& monitorOf(int32_t deviceNumber)
{
    static std::mutex& mutex = *new std::mutex;
    static auto& monitors = *new std::map<int32_t, DeviceMonitor>;
    std::lock_guard lock(mutex);
    return monitors[deviceNumber];
}

struct HandlerRegistry {
    std::mutex mutex;
    std::map<std::pair<void*, EventId>, Callbacks<UserHandler>>
        handlers; // by sender and event; none is empty
};

HandlerRegistry& registry = *new HandlerRegistry;

} // namespace

bool KernEventMonitor::Register(int32_t deviceNumber, HANDLE event, EventId id, KernCallback callback,
                                void* user)
{
    assert(event);
    return monitorOf(deviceNumber).add(event, id, callback, user);
}

void KernEventMonitor::Unregister(int32_t deviceNumber, EventId id, KernCallback callback, void* user)
{
    monitorOf(deviceNumber).remove(id, callback, user);
}

void KernEventMonitor::Unregister(int32_t deviceNumber, KernCallback callback, void* user)
{
    monitorOf(deviceNumber).removeAll(callback, user);
}

void UserEventManager::Add(void* sender, EventId id, UserHandler handler, void* user)
{
    std::lock_guard lock(registry.mutex);
    addCallback(registry.handlers[{sender, id}], id, handler, user);
}

void UserEventManager::Remove(void* sender, EventId id, UserHandler handler, void* user)
{
    std::lock_guard lock(registry.mutex);
    const auto handlers = registry.handlers.find({sender, id});
    if (handlers != registry.handlers.end() && removeCallback(handlers->second, id, handler, user) &&
        handlers->second.empty()) {
        registry.handlers.erase(handlers);
    }
}

void UserEventManager::Remove(void* sender, EventId id)
{
    std::lock_guard lock(registry.mutex);
    const auto handlers = registry.handlers.find({sender, id});
    if (handlers != registry.handlers.end()) {
        for (const auto& handler : handlers->second) {
            handler->removed = true;
        }
        registry.handlers.erase(handlers);
    }
}

bool UserEventManager::IsExist(void* sender, EventId id)
{
    std::lock_guard lock(registry.mutex);
    return registry.handlers.contains({sender, id});
}

void UserEventManager::Fire(void* sender, EventId id, void* eventArgs)
{
    std::unique_lock lock(registry.mutex);
    const auto found = registry.handlers.find({sender, id});
    if (found == registry.handlers.end()) {
        return;
    }
    const Callbacks<UserHandler> handlers = found->second;
    lock.unlock();
    for (const auto& handler : handlers) {
        if (!handler->removed) {
            handler->function(sender, eventArgs, handler->user);
        }
    }
}
