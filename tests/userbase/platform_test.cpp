// The real machine, while signals come to the process.
#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <stdlib.h>
#include <sys/stat.h>
#include <sys/time.h>
#include <unistd.h>

#include <chrono>
#include <string>
#include <thread>

#include "user/platform.h"

namespace {

using Clock = std::chrono::steady_clock;
constexpr std::chrono::milliseconds kWhile{20};

// Every millisecond, and without `SA_RESTART`.
class TimerSignals {
public:
    TimerSignals()
    {
        struct sigaction action = {};
        action.sa_handler = [](int) {};
        sigaction(SIGALRM, &action, &m_before);
        setTimer(1000);
    }
    ~TimerSignals()
    {
        setTimer(0);
        sigaction(SIGALRM, &m_before, nullptr);
    }

private:
    static void setTimer(suseconds_t microseconds)
    {
        const itimerval interval = {{0, microseconds}, {0, microseconds}};
        setitimer(ITIMER_REAL, &interval, nullptr);
    }

    struct sigaction m_before = {};
};

TEST(Platform, PausesAsLongAsItWasAsked)
{
    const TimerSignals signals;
    const auto start = Clock::now();
    zelPlatform.pause(std::chrono::microseconds(kWhile).count());
    EXPECT_GE(Clock::now() - start, kWhile);
}

TEST(Platform, OpensANodeThatTakesItsTime)
{
    std::string folder = testing::TempDir() + "XXXXXX";
    ASSERT_NE(mkdtemp(folder.data()), nullptr);
    const std::string node = folder + "/node";
    ASSERT_EQ(mkfifo(node.c_str(), 0600), 0);
    if (fork() == 0) {
        std::this_thread::sleep_for(kWhile);
        _exit(open(node.c_str(), O_RDWR) == -1);
    }
    const TimerSignals signals;
    const int descriptor = zelPlatform.open(node.c_str(), O_RDONLY);
    EXPECT_NE(descriptor, -1);
    close(descriptor);
    unlink(node.c_str());
    rmdir(folder.c_str());
}

} // namespace
