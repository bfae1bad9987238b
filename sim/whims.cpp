#include "sim/whims.h"

#include <algorithm>

#include "sim/machine_lock.h"

namespace sim {

namespace {

constexpr std::chrono::microseconds kStep{200};
constexpr uint32_t kShortestDelay = 1000; // microseconds
constexpr uint32_t kLongestDelay = 5000;
constexpr uint32_t kRequestsPerInterruption = 8;

} // namespace

void Whims::choose(std::set<Whim> whims, uint64_t seed)
{
    const bool needsWorker = !whims.empty();
    {
        const MachineLock lock;
        m_chosen = std::move(whims);
        m_random.seed(seed);
    }
    if (needsWorker) {
        m_worker = std::jthread([this](const std::stop_token& end) { work(end); });
    }
}

void Whims::work(const std::stop_token& end)
{
    while (!end.stop_requested()) {
        std::this_thread::sleep_for(kStep);
        const MachineLock lock;
        while (!m_delayed.empty() && m_delayed.begin()->first <= Clock::now()) {
            m_delayed.extract(m_delayed.begin()).mapped().second();
        }
    }
}

bool Whims::isLate(Late what) const
{
    const MachineLock lock;
    return std::ranges::any_of(m_delayed, [=](const auto& each) { return each.second.first == what; });
}

void Whims::settle(Late what) const
{
    while (isLate(what)) {
        std::this_thread::sleep_for(kStep);
    }
}

void Whims::delay(Late what, std::function<void()> action)
{
    const auto delay = kShortestDelay + m_random() % (kLongestDelay - kShortestDelay);
    m_delayed.emplace(Clock::now() + std::chrono::microseconds(delay), std::pair(what, std::move(action)));
}

bool Whims::interrupts()
{
    return has(Whim::Interruptions) && m_random() % kRequestsPerInterruption == 0;
}

} // namespace sim
