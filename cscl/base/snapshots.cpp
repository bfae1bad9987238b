#include "cscl/base/snapshots.h"

#include <algorithm>
#include <tuple>
#include <utility>
#include <vector>

#include "xdev/event_status.h"

namespace {

// The readers and the writers of a device have modules of their own, which share the kernel driver.
using Source = std::tuple<int32_t, ModuleType, int32_t, EventId>; // numbers of device and module

// Never destroyed: a handler may stop its snapshots while the process ends.
std::mutex& usersLock = *new std::mutex; // held over the module's start and stop
auto& usersOf = *new std::map<Source, uint32_t>;

Source sourceOf(DaqCtrlBaseImpl& control, DaqModule& module, EventId event)
{
    return {control.device().module()->getNumber(), module.getType(), module.getNumber(), event};
}

} // namespace

ErrorCode Snapshots::start(EventId event)
{
    const std::lock_guard lock(m_lock);
    if (const auto known = m_entries.find(event); known != m_entries.end()) {
        return known->second.isEnding ? ErrorFuncBusy : Success;
    }
    std::map<EventId, Entry> entry = {{event, {}}}; // its memory first: what is started must be found again
    std::span<const std::byte>& memory = entry[event].memory;
    const Lent<DaqModule> module = m_control.module(); // kept, to stop what was started
    std::unique_lock sharing(usersLock);
    uint32_t& users = usersOf[sourceOf(m_control, module, event)];
    const ErrorCode result = m_start(module, event, memory);
    if (ZelFailed(result)) {
        return result;
    }
    users++;
    sharing.unlock();

    EventLink& events = m_control.device().events();
    ErrorCode failure = result ? result : ErrorEventNotSpted;
    if (!memory.empty()) {
        failure = events.listen(event, ForSnapshots);
    }
    if (failure) {
        events.withdraw(event, ForSnapshots);
        release(module, event);
        return failure;
    }
    m_entries.merge(entry);
    clearEvent(module, event); // of the time before
    return result;
}

ErrorCode Snapshots::release(DaqModule& module, EventId event)
{
    const std::lock_guard sharing(usersLock);
    return --usersOf[sourceOf(m_control, module, event)] == 0 ? m_stop(module, event) : Success;
}

// The module is told before the handlers are waited for, since one of them may let go of it. The entries stay
// until then, so that such a handler can't start them again.
ErrorCode Snapshots::stop(std::optional<EventId> only)
{
    ErrorCode result = Success;
    std::vector<EventId> ended;
    EventLink& events = m_control.device().events();
    std::unique_lock lock(m_lock);
    ended.reserve(m_entries.size());
    for (auto& [event, entry] : m_entries) {
        if (only.value_or(event) == event && !std::exchange(entry.isEnding, true)) {
            events.withdraw(event, ForSnapshots);
            const ErrorCode failure = release(m_control.module(), event);
            result = failure ? failure : result;
            ended.push_back(event);
        }
    }
    lock.unlock();
    for (EventId event : ended) {
        events.await(event);
    }
    lock.lock();
    for (EventId event : ended) {
        m_entries.erase(event);
    }
    return result;
}

size_t Snapshots::copy(EventId event, std::span<std::byte> target)
{
    const std::lock_guard lock(m_lock);
    const auto entry = m_entries.find(event);
    if (entry == m_entries.end() || entry->second.isEnding) {
        return 0;
    }
    const size_t size = std::min(entry->second.memory.size(), target.size());
    std::copy_n(entry->second.memory.begin(), size, target.begin());
    return size;
}
