// Events reach their callbacks in order, and a callback that was removed never runs again.
#include "cscl/base/event_monitor.h"

#include <atomic>
#include <functional>
#include <latch>
#include <memory>
#include <thread>
#include <vector>

#include <gmock/gmock.h>

#include "sim/kernel.h"
#include "tests/support/log.h"
#include "tests/support/machine_fault.h"

namespace {

using namespace std::chrono_literals;
using testing::Each;
using testing::ElementsAre;
using testing::IsEmpty;

constexpr int32_t kDevice = 7;

struct Event {
    const HANDLE handle = CreateEvent(nullptr, false, false, nullptr);

    Event() = default;
    Event(const Event&) = delete;
    ~Event() { CloseHandle(handle); }
};

struct Listener {
    std::function<void(EventId)> react;

    bool listen(const Event& event, EventId id)
    {
        return KernEventMonitor::Register(kDevice, event.handle, id, call, this) == Success;
    }
    void stop(EventId id)
    {
        KernEventMonitor::Unregister(kDevice, id, call, this);
        KernEventMonitor::AwaitCalls(call, this, id);
    }

    static void call(EventId id, void* self) { static_cast<Listener*>(self)->react(id); }
};

class KernelEvents : public testing::Test {
protected:
    sim::Kernel kernel;
    Log<int> log;
};

TEST_F(KernelEvents, RunCallbacksInOrderWithTheFirstIdentifier)
{
    Event event;
    Listener first{[&](EventId id) { log.add(id); }};
    Listener second{[&](EventId id) { log.add(100 + id); }};
    EXPECT_TRUE(first.listen(event, EvtBufferedAiOverrun));
    EXPECT_TRUE(second.listen(event, EvtBufferedAiStopped));
    EXPECT_TRUE(first.listen(event, EvtBufferedAiOverrun));

    SetEvent(event.handle);
    EXPECT_THAT(log.take(2), ElementsAre(EvtBufferedAiOverrun, 100 + EvtBufferedAiOverrun));

    KernEventMonitor::Unregister(kDevice, EvtBufferedAiOverrun, Listener::call, nullptr); // any: the first
    SetEvent(event.handle);
    EXPECT_THAT(log.take(1), ElementsAre(100 + EvtBufferedAiOverrun));

    second.stop(EvtBufferedAiOverrun);
    EXPECT_TRUE(first.listen(event, EvtBufferedAiStopped));
    SetEvent(event.handle);
    EXPECT_THAT(log.take(1), ElementsAre(EvtBufferedAiStopped));
    first.stop(EvtBufferedAiStopped);
}

TEST_F(KernelEvents, ComeAgainForACallbackThatAsksForIt)
{
    Event early;
    Event other;
    Listener patient{[&](EventId) {
        log.add(1);
        KernEventMonitor::Repeat();
    }};
    Listener listener{[&](EventId) { log.add(2); }};
    patient.listen(early, EvtBufferedAiStopped);
    listener.listen(other, EvtBufferedAiOverrun);
    for (int signal = 0; signal < 2; signal++) {
        SetEvent(early.handle);
        EXPECT_THAT(log.take(41), Each(1));
        SetEvent(other.handle);
        EXPECT_THAT(log.take(1), ElementsAre(2));
    }
    patient.stop(EvtBufferedAiStopped);
    listener.stop(EvtBufferedAiOverrun);
}

TEST_F(KernelEvents, ReachACallbackThatCameWhileARequestFailed)
{
    MachineFault::install();
    Event known;
    Event added;
    Listener listener{[&](EventId id) { log.add(id); }};
    ASSERT_TRUE(listener.listen(known, EvtBufferedAiOverrun));
    MachineFault::sweep([&](MachineFault& fault) {
        fault.spareOtherThreads();
        fault.arm();
        ASSERT_TRUE(listener.listen(added, EvtBufferedAiStopped));
        fault.disarm();
        SetEvent(added.handle);
        EXPECT_THAT(log.take(1), ElementsAre(EvtBufferedAiStopped)) << fault.description();
        listener.stop(EvtBufferedAiStopped);
    });
    listener.stop(EvtBufferedAiOverrun);
}

TEST_F(KernelEvents, ServeAllHandlesOfADeviceNumber)
{
    constexpr int kMost = 189;
    Listener listener{[&](EventId id) { log.add(id); }};
    std::vector<Event> events(kMost + 1);
    for (int i = 0; i < kMost; i++) {
        ASSERT_TRUE(listener.listen(events[i], EventId(i)));
    }
    EXPECT_FALSE(listener.listen(events[kMost], EventId(kMost)));
    for (int i = 0; i < kMost; i++) {
        SetEvent(events[i].handle);
        ASSERT_THAT(log.take(1), ElementsAre(i));
    }

    listener.stop(EventId(100));
    EXPECT_TRUE(listener.listen(events[kMost], EventId(kMost)));
    SetEvent(events[100].handle);
    SetEvent(events[kMost].handle);
    EXPECT_THAT(log.take(1), ElementsAre(kMost));
    for (int i = 0; i <= kMost; i++) {
        listener.stop(EventId(i));
    }
}

TEST_F(KernelEvents, LetACallbackRemoveAndAddItself)
{
    Event event;
    Event other;
    Listener once{[&](EventId id) {
        once.stop(id);
        log.add(1);
    }};
    Listener again{[&](EventId id) {
        again.stop(id);
        again.listen(event, id);
        log.add(2);
    }};
    once.listen(event, EvtDeviceRemoved);
    again.listen(event, EvtDeviceRemoved);
    SetEvent(event.handle);
    EXPECT_THAT(log.take(2), ElementsAre(1, 2));
    SetEvent(event.handle);
    EXPECT_THAT(log.take(1), ElementsAre(2));
    again.stop(EvtDeviceRemoved);
}

TEST_F(KernelEvents, WaitForARunningCallEvenWhenItHasRemovedItself)
{
    Event event;
    std::atomic<bool> finished = false;
    Listener listener{[&](EventId id) {
        listener.stop(id);
        log.add(1);
        std::this_thread::sleep_for(50ms);
        finished = true;
    }};
    listener.listen(event, EvtDeviceRemoved);
    SetEvent(event.handle);
    log.take(1);
    listener.stop(EvtDeviceRemoved);
    EXPECT_TRUE(finished);
}

TEST_F(KernelEvents, EndWithTheLastOfRemovalAndReturn)
{
    Event busy;
    Event removed;
    Event back;
    std::latch mayReturn(1);
    Listener listener{[&](EventId id) {
        log.add(id);
        mayReturn.wait();
    }};
    listener.listen(busy, EvtPropertyChanged);
    listener.listen(removed, EvtDeviceRemoved);
    listener.listen(back, EvtDeviceReconnected);
    SetEvent(busy.handle);
    log.next();
    const auto queue = [&](const Event& event) {
        const uint64_t before = KernEventMonitor::LastSignal(kDevice);
        SetEvent(event.handle);
        while (KernEventMonitor::LastSignal(kDevice) == before) {
            std::this_thread::yield();
        }
    };
    queue(removed);
    queue(back);
    queue(removed);
    mayReturn.count_down();
    EXPECT_THAT(log.take(2), ElementsAre(EvtDeviceReconnected, EvtDeviceRemoved));
    for (EventId id : {EvtDeviceRemoved, EvtDeviceReconnected, EvtPropertyChanged}) {
        listener.stop(id);
    }
}

// Several controls come and go while their device signals all the time. What a late callback would touch is
// gone, which the sanitizers see.
TEST_F(KernelEvents, NeverReachARemovedCallback)
{
    constexpr int kControls = 4;
    constexpr int kLives = 100;
    std::vector<Event> events(kControls);
    std::atomic<bool> done = false;
    std::thread device([&] {
        while (!done) {
            for (const Event& event : events) {
                SetEvent(event.handle);
            }
            std::this_thread::yield();
        }
    });
    std::vector<std::thread> controls;
    for (int i = 0; i < kControls; i++) {
        controls.emplace_back([&, i] {
            for (int life = 0; life < kLives; life++) {
                Event own;
                auto calls = std::make_unique<std::atomic<int>>(0);
                auto control = std::make_unique<Listener>([&](EventId) { ++*calls; });
                control->listen(own, EventId(i));
                control->listen(events[i], EventId(100 + i));
                while (*calls == 0) {
                    std::this_thread::yield();
                }
                control->stop(EventId(100 + i));
                control->stop(EventId(i));
            }
        });
    }
    for (std::thread& control : controls) {
        control.join();
    }
    done = true;
    device.join();
}

void handle(void* sender, void* eventArgs, void* user)
{
    static_cast<Log<int>*>(sender)->add(*static_cast<int*>(eventArgs) + *static_cast<int*>(user));
}

TEST(UserEvents, RunHandlersInOrderUntilRemoved)
{
    Log<int> log;
    int argument = 10;
    int users[] = {0, 1, 2};
    const auto fire = [&] {
        UserEventManager::Fire(&log, EvtDeviceRemoved, &argument);
        return log.take(0);
    };
    EXPECT_FALSE(UserEventManager::IsExist(&log, EvtDeviceRemoved));
    for (int& user : users) {
        UserEventManager::Add(&log, EvtDeviceRemoved, handle, &user);
    }
    UserEventManager::Add(&log, EvtDeviceRemoved, handle, &users[1]); // there already
    UserEventManager::Add(&log, EvtDeviceRemoved, handle, nullptr);   // any will do
    UserEventManager::Fire(&log, EvtDeviceReconnected, &argument);
    EXPECT_THAT(fire(), ElementsAre(10, 11, 12));

    UserEventManager::Remove(&log, EvtDeviceRemoved, handle, &users[1]);
    UserEventManager::Remove(&log, EvtDeviceRemoved, handle, nullptr);
    EXPECT_THAT(fire(), ElementsAre(12));
    UserEventManager::Add(&log, EvtDeviceRemoved, handle, &users[1]); // runs last now
    EXPECT_THAT(fire(), ElementsAre(12, 11));

    UserEventManager::RemoveAll(&log);
    EXPECT_FALSE(UserEventManager::IsExist(&log, EvtDeviceRemoved));
    EXPECT_THAT(fire(), IsEmpty());
}

} // namespace
