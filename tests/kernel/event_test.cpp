// Event objects: what waits for them returns, and when.
#include <errno.h>
#include <gtest/gtest.h>

#include <atomic>

#include "sim/kernel.h"
#include "user/platform.h"
#include "user/zelutil.h"

namespace {

class Events : public testing::Test {
protected:
    HANDLE create(const char* name = nullptr) { return CreateEvent(nullptr, 0, 0, name); }

    sim::Kernel m_kernel;
};

TEST_F(Events, EachSignalEndsOneWait)
{
    const HANDLE events[] = {create(), create()};
    EXPECT_EQ(WaitForMultipleObjects(2, events, 0, 0), WAIT_TIMEOUT);

    EXPECT_EQ(SetEvent(events[1]), 0);
    EXPECT_EQ(WaitForMultipleObjects(2, events, 0, INFINITE), 1u);
    EXPECT_EQ(WaitForMultipleObjects(2, events, 0, 0), WAIT_TIMEOUT);

    EXPECT_EQ(SetEvent(events[0]), 0);
    EXPECT_EQ(ResetEvent(events[0]), 0);
    EXPECT_EQ(WaitForMultipleObjects(2, events, 0, 0), WAIT_TIMEOUT);

    EXPECT_EQ(CloseHandle(events[0]), 0);
    EXPECT_EQ(CloseHandle(events[0]), -1);
    EXPECT_EQ(WaitForMultipleObjects(2, events, 0, 0), WAIT_FAILED);
    EXPECT_EQ(CloseHandle(events[1]), 0);
}

TEST_F(Events, AreWaitedForThoughSignalsToTheProcessInterruptTheWait)
{
    static const auto machine = zelPlatform.ioctl;
    static std::atomic<int> interruptions = 0;
    zelPlatform.ioctl = [](int descriptor, unsigned long request, uintptr_t argument) {
        if (interruptions == 0) {
            return machine(descriptor, request, argument);
        }
        interruptions--;
        errno = EINTR;
        return -1;
    };
    interruptions = 2;
    const HANDLE event = create();
    interruptions = 2;
    EXPECT_EQ(SetEvent(event), 0);
    interruptions = 2;
    EXPECT_EQ(WaitForMultipleObjects(1, &event, 0, INFINITE), WAIT_OBJECT_0);
    zelPlatform.ioctl = machine;
}

TEST_F(Events, OfOneNameAreOne)
{
    const HANDLE arrival = DeviceCreatePnpEvent(1, ProductRV862, 5);
    EXPECT_EQ(SetEvent(create("Global\\dev_arrived_0x836_5")), 0);
    EXPECT_EQ(WaitForMultipleObjects(1, &arrival, 0, 0), WAIT_OBJECT_0);
    EXPECT_EQ(DeviceCreatePnpEvent(2, ProductRV862, 5), nullptr);
}

} // namespace
