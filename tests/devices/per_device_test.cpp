// What all share who have the same device open.
#include <thread>
#include <vector>

#include <gtest/gtest.h>

#include "drivers/common/device/per_device.h"

namespace {

struct Shared : PerDevice<Shared> {};

TEST(PerDevice, IsOneForEachDevice)
{
    const std::shared_ptr<Shared> first = Shared::of(1);
    EXPECT_EQ(Shared::of(1), first);
    EXPECT_NE(Shared::of(2), first);
}

TEST(PerDevice, IsFoundWhileThoseOfOtherDevicesGo)
{
    std::vector<std::jthread> programs;
    for (int32_t device = 0; device < 4; device++) {
        programs.emplace_back([device] {
            for (int i = 0; i < 20'000; i++) {
                EXPECT_NE(Shared::of(device), nullptr);
            }
        });
    }
}

} // namespace
