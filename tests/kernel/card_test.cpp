#include <gtest/gtest.h>

#include "sim/kernel.h"
TEST(Card, IsListed)
{
    sim::Kernel kernel;
    EXPECT_EQ(kernel.plugIn(0x812).path, "/dev/daq0");
}
