// The worker of calibrations and downloads: one at a time, ended soon after it was asked to.
#include <atomic>
#include <stdexcept>

#include <gtest/gtest.h>

#include "drivers/common/device/x_thread.h"

namespace {

constexpr uint32_t kVeryLong = 3'600'000; // milliseconds

TEST(Worker, EndsWhenItIsAskedTo)
{
    XThread worker;
    std::atomic<int> runs = 0;
    const auto waitForever = [&] {
        while (worker.pause(kVeryLong)) {
        }
        runs++;
    };
    worker.stop(); // there is none
    for (int run = 1; run <= 2; run++) {
        EXPECT_TRUE(worker.start(waitForever));
        EXPECT_TRUE(worker.running());
        EXPECT_FALSE(worker.start(waitForever));
        worker.stop();
        EXPECT_FALSE(worker.running());
        EXPECT_EQ(runs, run);
    }
}

TEST(Worker, IsWaitedForHoweverLongItTakes)
{
    XThread worker;
    std::atomic<bool> ended = false;
    worker.start([&] {
        worker.pause(kVeryLong);
        std::this_thread::sleep_for(std::chrono::milliseconds(150));
        ended = true;
    });
    worker.stop();
    EXPECT_TRUE(ended);
}

TEST(Worker, FailsAlone)
{
    XThread worker;
    worker.start([] { throw std::runtime_error("no such file"); });
    worker.stop();
    EXPECT_TRUE(worker.start([] {}));
}

} // namespace
