// A random run: calls in random order, beside a model of what the headers and the guide promise. The same
// seed gives the same calls.
//
//     class Lines {                            // an engine: a device, and the model beside it
//     public:
//         Lines(ProductId product, RandomRun& run);
//         std::vector<Step> steps();           // each checks what it can
//     };
//
//     class DigitalLines : public testing::TestWithParam<ProductId> {};
//     INSTANTIATE_TEST_SUITE_P(, DigitalLines, testing::ValuesIn(productsWith<sim::DigitalLines>()));
//     TEST_P(DigitalLines, KeepWhatWasWritten) { runRandomly<Lines>(GetParam()); }
//
// Each test runs a few fixed seeds. With ZEL_RANDOM_SECONDS in the environment it runs new ones for so long,
// and with ZEL_RANDOM_SEED that one alone, telling each step before it is taken.
#ifndef RANDOM_RUN_H
#define RANDOM_RUN_H

#include <chrono>
#include <functional>
#include <optional>
#include <random>
#include <string>
#include <vector>

#include <gtest/gtest.h>

struct Step {
    std::string name;
    int32_t weight; // how often it is taken, among the others
    std::function<void()> take;
};

class RandomRun {
public:
    explicit RandomRun(uint64_t seed);
    ~RandomRun(); // prints the steps of a run that has failed
    RandomRun(const RandomRun&) = delete;
    RandomRun& operator=(const RandomRun&) = delete;

    int32_t number(int32_t low, int32_t high); // either of them too
    bool chance(int32_t percent) { return number(1, 100) <= percent; }
    template <class List>
    auto& oneOf(List& list)
    {
        return *std::next(std::begin(list), number(0, int32_t(std::size(list)) - 1));
    }

    // Ends with the first that fails.
    void take(const std::vector<Step>& steps, int32_t count);
    // What a step has drawn or got, for the log.
    void note(const std::string& text);

private:
    std::mt19937_64 m_source;
    std::string m_log;
};

class Seeds {
public:
    Seeds();
    std::optional<uint64_t> next(); // none at the end

private:
    using Clock = std::chrono::steady_clock;

    std::optional<Clock::time_point> m_end;
    uint64_t m_next = 1;
    uint64_t m_left;
};

template <class Engine, class Subject>
void runRandomly(const Subject& subject, int32_t steps = 100)
{
    Seeds seeds;
    while (const std::optional<uint64_t> seed = seeds.next()) {
        SCOPED_TRACE("ZEL_RANDOM_SEED=" + std::to_string(*seed));
        RandomRun run(*seed);
        Engine engine(subject, run);
        run.take(engine.steps(), steps);
        if (testing::Test::HasFailure()) {
            return;
        }
    }
}

#endif
