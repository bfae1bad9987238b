// The lock of a device lets everybody get on.
#include "drivers/common/device/device_lock.h"

#include <unistd.h>

#include <array>
#include <future>

#include <gtest/gtest.h>

#include "kvx_functions.h"
#include "product_id.h"
#include "sim/kernel.h"
#include "tests/support/plug_in.h"
#include "tests/support/properties.h"

namespace {

TEST(DeviceLock, GoesToThoseWhoWait)
{
    constexpr int kTurns = 100;
    DeviceLock lock;
    std::atomic<bool> isWaiting = false;
    std::atomic<bool> isTaken = false;
    int passes = 0; // of the other thread, while it waits
    const std::jthread other([&](const std::stop_token& end) {
        while (!end.stop_requested()) {
            const std::lock_guard hold(lock);
            const std::lock_guard again(lock);
            isTaken = true;
            isTaken.notify_one();
            passes += isWaiting;
            usleep(300);
        }
    });
    isTaken.wait(false);
    for (int turn = 0; turn < kTurns; turn++) {
        usleep(100);
        isWaiting = true;
        const std::lock_guard hold(lock);
        isWaiting = false;
    }
    const std::lock_guard hold(lock);
    EXPECT_LT(passes, kTurns / 2);
}

// Whoever acknowledges the end of a run that still goes on, or goes on again, waits for it alone.
template <class Module>
void expectFreeAtTheEnd(sim::Kernel& kernel, const OpenDevice& device, EventId stopped,
                        ErrorCode (*start)(Module&))
{
    Module& module = *device.module<Module>();
    EXPECT_EQ(start(module), Success);
    std::future<ErrorCode> other;
    std::future_status answered = std::future_status::deferred;
    kernel.onPause([&](uint32_t) {
        if (!other.valid()) {
            other = std::async(std::launch::async, [&] {
                EventStatus status = {};
                return module.EventGetStatus(stopped, status);
            });
            answered = other.wait_for(std::chrono::seconds(10));
        }
    });
    EventStatus status = {};
    EXPECT_EQ(module.EventClearFlag(stopped, status), Success);
    kernel.onPause(nullptr);
    EXPECT_EQ(answered, std::future_status::ready);
}

ErrorCode startInputs(DaqAiModule& inputs)
{
    uint32_t count = 0;
    void* ring = nullptr;
    const ErrorCode result = inputs.BfdAiPrepare(count, ring);
    return result ? result : inputs.BfdAiStart();
}

ErrorCode startOutputs(DaqAoModule& outputs)
{
    void* ring = nullptr;
    const ErrorCode result = outputs.BfdAoPrepare(64, ring);
    return result ? result : outputs.BfdAoRun();
}

ErrorCode startCounters(DaqCtModule& counters)
{
    uint32_t count = 0;
    writeProperty(counters, CFG_BufferedModeOfCounters, std::array<uint32_t, 8>{CapBfdEventCounter});
    const ErrorCode result = counters.BfdCtPrepare(count);
    return result ? result : counters.BfdCtStart();
}

TEST(DeviceLock, IsFreeWhileAnEndIsWaitedFor)
{
    sim::Kernel kernel;
    const OpenDevice card(kernel.plugIn(ProductKX679));
    expectFreeAtTheEnd(kernel, card, EvtBufferedAiStopped, startInputs);
    expectFreeAtTheEnd(kernel, card, EvtBufferedAoStopped, startOutputs);
    const OpenDevice counters(kernel.plugIn(ProductKX615));
    expectFreeAtTheEnd(kernel, counters, EvtCntrStopped, startCounters);

    const int32_t modules[] = {kernel.plugIn(ProductKODA238).number, kernel.plugIn(ProductKODA238).number};
    int32_t number = -1;
    ASSERT_EQ(KvxFusionDeviceCreate(2, modules, &number), Success);
    const OpenDevice fused("zelkoda", number, ModeWrite);
    expectFreeAtTheEnd(kernel, fused, EvtBufferedAiStopped, startInputs);
}

} // namespace
