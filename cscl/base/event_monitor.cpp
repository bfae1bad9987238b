#include "cscl/base/event_monitor.h"

#include <algorithm>
#include <array>
#include <assert.h>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <map>
#include <memory>
#include <mutex>
#include <system_error>
#include <thread>
#include <utility>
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

constexpr size_t kEventsPerListener = MAXIMUM_WAIT_OBJECTS - 1;
constexpr uint32_t kMostRepeats = 40;

// One lock for all devices, since their dispatchers may wait for each other.
std::mutex& monitorsMutex = *new std::mutex;
using Lock = std::unique_lock<std::mutex>;

uint64_t lastSignal = 0; // counts those of all devices

// The events of one device number. A listener thread waits for them and queues what is signalled for the
// dispatcher thread, which calls the callbacks. Neither needs memory for that: `add` provides it. There are
// further listeners when a program wants more events than one thread can wait for.
class DeviceMonitor {
public:
    ErrorCode add(HANDLE event, EventId id, KernCallback function, void* user);
    void remove(EventId id, KernCallback function, void* user, Lock& lock);

    const Callback<KernCallback>* running() const { return m_running.get(); }
    uint64_t dispatchedSignal() const { return m_dispatchedSignal; }
    void numberSignals(Lock& lock);
    // False when that would be for ever.
    bool awaitRunning(Lock& lock);
    void repeat();

    std::atomic<uint32_t> removals = 0;

private:
    struct Listener {
        std::vector<HANDLE> events;
        HANDLE listChanged = nullptr;
        uint64_t changes = 0;     // of the list
        uint64_t seenChanges = 0; // by the thread
        std::thread thread;
    };
    struct Watch {
        EventId id;
        Listener* listener;
        Callbacks<KernCallback> callbacks = {};
        uint64_t lastSignal = 0;
        uint32_t repeats = 0; // of that one
        bool comesAgain = false;
    };

    bool startThreads();
    void reportChange(Listener& listener);
    void awaitChange(const Listener& listener, Lock& lock);
    void stopWatching(HANDLE event, Lock& lock);
    void listen(Listener& listener);
    void queue(HANDLE event, Watch& watch);
    void queueRepeats();
    void lineUp(HANDLE event);
    void dispatch();
    const DeviceMonitor* awaited() const;

    std::map<HANDLE, Watch> m_watches;
    Listener m_listeners[3];
    std::vector<HANDLE> m_signalled; // each once
    std::condition_variable m_signal;
    std::thread m_dispatcher;
    Callbacks<KernCallback> m_due; // of the event that is being dispatched
    uint64_t m_dispatchedSignal = 0;
    std::shared_ptr<Callback<KernCallback>> m_running;
    uint64_t m_calls = 0;               // that have returned
    std::condition_variable m_progress; // a callback has returned, or a listener has seen a change

    // The call that the dispatcher waited for last.
    const DeviceMonitor* m_awaitedMonitor = nullptr;
    uint64_t m_awaitedCall = 0;
};

auto& monitors = *new std::map<int32_t, DeviceMonitor>;

// The monitor whose dispatcher this thread is.
thread_local DeviceMonitor* t_dispatched = nullptr;

ErrorCode DeviceMonitor::add(HANDLE event, EventId id, KernCallback function, void* user)
{
    const auto known = m_watches.find(event);
    if (known != m_watches.end()) {
        m_due.reserve(known->second.callbacks.size() + 1);
        addCallback(known->second.callbacks, known->second.id, function, user);
    } else {
        const auto hasRoom = [](const Listener& each) { return each.events.size() < kEventsPerListener; };
        Listener* const listener = std::ranges::find_if(m_listeners, hasRoom);
        if (listener == std::end(m_listeners)) {
            return ErrorMemoryNotEnough;
        }
        listener->events.reserve(kEventsPerListener);
        m_signalled.reserve(m_watches.size() + 1);
        m_due.reserve(1);
        Watch watch = {id, listener};
        addCallback(watch.callbacks, id, function, user);
        m_watches.emplace(event, std::move(watch));
        if (!isPlugEvent(id)) { // the driver has to learn of those, late or not
            ResetEvent(event);
        }
        // Of events that come together, a wait answers the first of its list. That is a removal before the
        // return, and the last data before the end of the run.
        const auto idOf = [this](HANDLE each) { return m_watches.at(each).id; };
        listener->events.insert(std::ranges::upper_bound(listener->events, id, {}, idOf), event);
        reportChange(*listener);
    }
    return startThreads() ? Success : ErrorMemoryNotEnough;
}

void DeviceMonitor::remove(EventId id, KernCallback function, void* user, Lock& lock)
{
    for (auto& [event, watch] : m_watches) {
        if (removeCallback(watch.callbacks, id, function, user)) {
            if (watch.callbacks.empty()) {
                stopWatching(event, lock);
            }
            return;
        }
    }
}

// The monitor for whose running call this one's dispatcher waits.
const DeviceMonitor* DeviceMonitor::awaited() const
{
    return m_awaitedMonitor && m_awaitedMonitor->m_calls == m_awaitedCall ? m_awaitedMonitor : nullptr;
}

bool DeviceMonitor::awaitRunning(Lock& lock)
{
    if (t_dispatched) {
        for (const DeviceMonitor* other = this; other; other = other->awaited()) {
            if (other == t_dispatched) {
                return false;
            }
        }
        t_dispatched->m_awaitedMonitor = this;
        t_dispatched->m_awaitedCall = m_calls;
    }
    m_progress.wait(lock, [this, call = m_calls] { return m_calls != call; });
    return true;
}

// Returns when no thread waits for the event any more, so that its owner may close it.
void DeviceMonitor::stopWatching(HANDLE event, Lock& lock)
{
    Listener& listener = *m_watches.at(event).listener;
    m_watches.erase(event);
    std::erase(m_signalled, event);
    std::erase(listener.events, event);
    reportChange(listener);
    awaitChange(listener, lock);
}

// Returns when the thread waits for the events of its present list, and has queued what it had heard.
void DeviceMonitor::awaitChange(const Listener& listener, Lock& lock)
{
    m_progress.wait_for(lock, kLongestWaitForListener, [&, change = listener.changes] {
        return !listener.thread.joinable() || listener.seenChanges >= change;
    });
}

// Takes the signals that no listener has heard yet. Removal and return have an order that only theirs keeps.
void DeviceMonitor::numberSignals(Lock& lock)
{
    for (auto& [event, watch] : m_watches) {
        if (!isPlugEvent(watch.id) && WaitForMultipleObjects(1, &event, false, 0) == WAIT_OBJECT_0) {
            queue(event, watch);
        }
    }
    std::ranges::for_each(m_listeners, [this](Listener& each) { reportChange(each); });
    std::ranges::for_each(m_listeners, [&](const Listener& each) { awaitChange(each, lock); });
}

// The dispatcher, and each listener that has events.
bool DeviceMonitor::startThreads()
{
    try {
        if (!m_dispatcher.joinable()) {
            m_dispatcher = std::thread([this] { dispatch(); });
        }
        for (Listener& listener : m_listeners) {
            if (listener.events.empty() || listener.thread.joinable()) {
                continue;
            }
            if (!listener.listChanged) {
                listener.listChanged = CreateEvent(nullptr, false, false, nullptr);
            }
            if (!listener.listChanged) {
                return false;
            }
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
    if (listener.listChanged) {
        SetEvent(listener.listChanged);
    }
}

void DeviceMonitor::listen(Listener& listener)
{
    Lock lock(monitorsMutex);
    for (;;) {
        std::array<HANDLE, MAXIMUM_WAIT_OBJECTS> events = {listener.listChanged};
        const uint32_t count = uint32_t(1 + listener.events.size());
        std::ranges::copy(listener.events, events.begin() + 1);
        listener.seenChanges = listener.changes;
        m_progress.notify_all();

        lock.unlock();
        const uint32_t index = WaitForMultipleObjects(count, events.data(), false, INFINITE);
        if (index >= count) {
            std::this_thread::sleep_for(kPauseAfterFailedWait);
        }
        lock.lock();

        queueRepeats();
        const auto watch = index < count ? m_watches.find(events[index]) : m_watches.end();
        if (watch != m_watches.end()) {
            queue(watch->first, watch->second);
        }
    }
}

// An event that is queued already keeps its place. Not so removal and return, of which the last must win.
void DeviceMonitor::queue(HANDLE event, Watch& watch)
{
    watch.lastSignal = ++lastSignal;
    watch.repeats = 0;
    if (watch.id == EvtDeviceRemoved) {
        removals++;
    }
    if (isPlugEvent(watch.id)) {
        std::erase(m_signalled, event);
    }
    lineUp(event);
}

void DeviceMonitor::lineUp(HANDLE event)
{
    if (std::ranges::count(m_signalled, event) == 0) {
        m_signalled.push_back(event);
        m_signal.notify_one();
    }
}

// Of the event that is being dispatched, unless it was signalled anew: then it comes anyway.
void DeviceMonitor::repeat()
{
    for (auto& [event, watch] : m_watches) {
        if (watch.lastSignal == m_dispatchedSignal && watch.repeats < kMostRepeats) {
            watch.comesAgain = true;
            reportChange(*watch.listener);
        }
    }
}

void DeviceMonitor::queueRepeats()
{
    for (auto& [event, watch] : m_watches) {
        if (std::exchange(watch.comesAgain, false)) {
            watch.repeats++;
            lineUp(event);
        }
    }
}

void DeviceMonitor::dispatch()
{
    t_dispatched = this;
    Lock lock(monitorsMutex);
    for (;;) {
        m_signal.wait(lock, [this] { return !m_signalled.empty(); });
        const Watch& watch = m_watches.at(m_signalled.front());
        m_due = watch.callbacks;
        m_dispatchedSignal = watch.lastSignal;
        m_signalled.erase(m_signalled.begin());
        for (size_t i = 0; i < m_due.size(); i++) { // `add` may move them
            const Callback<KernCallback>& callback = *m_due[i];
            if (callback.removed) {
                continue;
            }
            m_running = m_due[i];
            lock.unlock();
            callback.function(callback.id, callback.user);
            lock.lock();
            m_running = nullptr;
            m_calls++;
            m_progress.notify_all();
        }
    }
}

std::mutex& handlersMutex = *new std::mutex;
auto& handlers = *new std::map<void*, Callbacks<UserHandler>>; // by sender

Callbacks<UserHandler> handlersOf(void* sender)
{
    std::lock_guard lock(handlersMutex);
    const auto found = handlers.find(sender);
    return found == handlers.end() ? Callbacks<UserHandler>() : found->second;
}

} // namespace

ErrorCode KernEventMonitor::Register(int32_t deviceNumber, HANDLE event, EventId id, KernCallback callback,
                                     void* user)
{
    assert(event);
    const Lock lock(monitorsMutex);
    return monitors[deviceNumber].add(event, id, callback, user);
}

void KernEventMonitor::Unregister(int32_t deviceNumber, EventId id, KernCallback callback, void* user)
{
    Lock lock(monitorsMutex);
    const auto monitor = monitors.find(deviceNumber);
    if (monitor != monitors.end()) {
        monitor->second.remove(id, callback, user, lock);
    }
}

bool KernEventMonitor::AwaitCalls(KernCallback callback, void* user, std::optional<EventId> id)
{
    Lock lock(monitorsMutex);
    bool haveEnded = true;
    for (auto& [number, monitor] : monitors) {
        const Callback<KernCallback>* const running = monitor.running();
        if (&monitor != t_dispatched && running &&
            matches(*running, id.value_or(running->id), callback, user)) {
            haveEnded &= monitor.awaitRunning(lock);
        }
    }
    return haveEnded;
}

bool KernEventMonitor::IsDispatcher()
{
    return t_dispatched != nullptr;
}

void KernEventMonitor::Repeat()
{
    const Lock lock(monitorsMutex);
    t_dispatched->repeat();
}

uint64_t KernEventMonitor::DispatchedSignal()
{
    return t_dispatched->dispatchedSignal();
}

uint64_t KernEventMonitor::LastSignal(int32_t deviceNumber)
{
    Lock lock(monitorsMutex);
    monitors[deviceNumber].numberSignals(lock);
    return lastSignal;
}

const std::atomic<uint32_t>& KernEventMonitor::Removals(int32_t deviceNumber)
{
    const Lock lock(monitorsMutex);
    return monitors[deviceNumber].removals;
}

void UserEventManager::Add(void* sender, EventId id, UserHandler handler, void* user)
{
    if (handler) {
        std::lock_guard lock(handlersMutex);
        addCallback(handlers[sender], id, handler, user);
    }
}

void UserEventManager::Remove(void* sender, EventId id, UserHandler handler, void* user)
{
    std::lock_guard lock(handlersMutex);
    const auto found = handlers.find(sender);
    if (found != handlers.end()) {
        removeCallback(found->second, id, handler, user);
    }
}

void UserEventManager::RemoveAll(void* sender)
{
    std::lock_guard lock(handlersMutex);
    if (const auto removed = handlers.extract(sender)) {
        for (const auto& handler : removed.mapped()) {
            handler->removed = true;
        }
    }
}

bool UserEventManager::IsExist(void* sender, EventId id)
{
    return EventsOf(sender).contains(id);
}

std::set<EventId> UserEventManager::EventsOf(void* sender)
{
    std::set<EventId> events;
    for (const auto& handler : handlersOf(sender)) {
        events.insert(handler->id);
    }
    return events;
}

void UserEventManager::Fire(void* sender, EventId id, void* eventArgs)
{
    for (const auto& handler : handlersOf(sender)) {
        if (handler->id == id && !handler->removed) {
            handler->function(sender, eventArgs, handler->user);
        }
    }
}
