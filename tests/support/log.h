// What other threads report to a test that waits for it.
#ifndef TEST_LOG_H
#define TEST_LOG_H

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <stdexcept>
#include <utility>
#include <vector>

// After this, a test gives up on other threads and fails. Much less happens on a busy machine.
constexpr auto kTooLong = std::chrono::seconds(30);

template <class Entry>
class Log {
public:
    void add(const Entry& entry)
    {
        std::lock_guard lock(m_mutex);
        m_entries.push_back(entry);
        m_added.notify_all();
    }

    // Everything since the last call, as soon as it is `count` entries.
    std::vector<Entry> take(size_t count)
    {
        std::unique_lock lock(m_mutex);
        m_added.wait_for(lock, kTooLong, [&] { return m_entries.size() >= count; });
        return std::exchange(m_entries, {});
    }

    // Waits for it, though not for ever.
    Entry next()
    {
        std::unique_lock lock(m_mutex);
        if (!m_added.wait_for(lock, kTooLong, [this] { return !m_entries.empty(); })) {
            throw std::runtime_error("no other thread reports anything");
        }
        const Entry entry = m_entries.front();
        m_entries.erase(m_entries.begin());
        return entry;
    }

private:
    std::mutex m_mutex;
    std::condition_variable m_added;
    std::vector<Entry> m_entries;
};

#endif
