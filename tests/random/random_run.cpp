#include "tests/random/random_run.h"

#include <stdlib.h>

#include <iostream>
#include <numeric>

namespace {

constexpr uint64_t kFixedSeeds = 3;

bool repeatsOne()
{
    return getenv("ZEL_RANDOM_SEED") != nullptr;
}

} // namespace

RandomRun::RandomRun(uint64_t seed)
    : m_source(seed)
{
}

RandomRun::~RandomRun()
{
    if (testing::Test::HasFailure() && !repeatsOne()) {
        std::cout << "The steps:" << m_log << std::endl;
    }
}

int32_t RandomRun::number(int32_t low, int32_t high)
{
    return low + int32_t(m_source() % uint64_t(int64_t(high) - low + 1));
}

void RandomRun::take(const std::vector<Step>& steps, int32_t count)
{
    const int32_t weights = std::accumulate(steps.begin(), steps.end(), 0,
                                            [](int32_t sum, const Step& step) { return sum + step.weight; });
    for (int32_t taken = 0; taken < count && !testing::Test::HasFailure(); taken++) {
        int32_t place = number(1, weights);
        const Step* step = steps.data();
        for (; place > step->weight; step++) {
            place -= step->weight;
        }
        note("\n" + std::to_string(taken) + " " + step->name);
        step->take();
    }
}

void RandomRun::note(const std::string& text)
{
    m_log += text + " ";
    if (repeatsOne()) {
        std::cout << text << " " << std::flush;
    }
}

Seeds::Seeds()
    : m_left(kFixedSeeds)
{
    if (const char* seed = getenv("ZEL_RANDOM_SEED")) {
        m_next = strtoull(seed, nullptr, 10);
        m_left = 1;
    } else if (const char* seconds = getenv("ZEL_RANDOM_SECONDS")) {
        m_end = Clock::now() + std::chrono::seconds(strtoull(seconds, nullptr, 10));
        m_next = std::random_device()();
        m_left = UINT64_MAX;
    }
}

// Tells the seed in advance, since a run may crash or hang.
std::optional<uint64_t> Seeds::next()
{
    if (m_left-- == 0 || (m_end && Clock::now() >= *m_end)) {
        return std::nullopt;
    }
    std::cout << "seed " << m_next << std::endl;
    return m_next++;
}
