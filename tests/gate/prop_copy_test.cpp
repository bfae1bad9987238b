// The convention of buffer and size that the library and all plug-ins follow.
#include <gtest/gtest.h>

#include "user/prop_copy.h"

namespace {

constexpr uint8_t kUntouched = 0xEE;

TEST(PropCopy, ShortBufferGetsWhatFitsAndTheWholeSize)
{
    const uint32_t value = 0x04030201;
    uint8_t buffer[] = {kUntouched, kUntouched, kUntouched, kUntouched};
    uint32_t size = 3;
    EXPECT_EQ(DefCopyT(value, buffer, size), ErrorBufferTooSmall);
    EXPECT_EQ(size, 4u);
    EXPECT_EQ(buffer[2], 3);
    EXPECT_EQ(buffer[3], kUntouched);

    size = 0;
    EXPECT_EQ(DefCopyT(value, nullptr, size), Success);
    EXPECT_EQ(size, 4u);
}

TEST(PropCopy, ListsAreFilledWithWholeElements)
{
    double buffer[] = {0, 0, 7};
    uint32_t size = 20;
    EXPECT_EQ(FillBuffer(2.5, 4, buffer, size), ErrorBufferTooSmall);
    EXPECT_EQ(size, 32u);
    EXPECT_EQ(buffer[1], 2.5);
    EXPECT_EQ(buffer[2], 7);

    size = sizeof buffer;
    EXPECT_EQ(FillBuffer(1.0, 3, buffer, size), Success);
    EXPECT_EQ(size, 24u);
    EXPECT_EQ(buffer[2], 1.0);
}

} // namespace
