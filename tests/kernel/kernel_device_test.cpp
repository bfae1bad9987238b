// Kernel devices: how a device's node is opened, and what it takes to refuse it.
#include <gtest/gtest.h>

#include <string.h>

#include "linux/ioctls.h"
#include "sim/kernel.h"
#include "user/zelutil.h"

namespace {

class KernelDevice : public testing::Test {
protected:
    ErrorCode open(AccessMode mode, uint32_t size, int32_t number = 0)
    {
        return DeviceOpenKernDevice(uint32_t(number), uint32_t(mode), size, &m_device, &m_block);
    }

    void close() { DeviceCloseKernDevice(m_size, m_device, m_block); }

    sim::Kernel m_kernel;
    sim::Card& m_card = m_kernel.plugIn(0x812);
    const uint32_t m_size = m_card.family.blockSize;
    DEVFD m_device = -1;
    void* m_block = nullptr;
};

TEST_F(KernelDevice, OpensInEveryMode)
{
    for (AccessMode mode : {ModeRead, ModeWrite, ModeWriteWithReset, ModeWriteShared}) {
        m_card.forgetRequests();
        ASSERT_EQ(open(mode, m_size), Success);
        EXPECT_EQ(static_cast<const uint32_t*>(m_block)[1], 0x812u);

        const auto shared = m_card.requests(IOCTL_DEV_MAKE_SHARED);
        ASSERT_EQ(shared.size(), mode == ModeWriteShared ? 1u : 0u);
        EXPECT_TRUE(shared.empty() || shared[0].argument == 1);
        if (mode != ModeRead) {
            static_cast<uint32_t*>(m_block)[2] = 0x1234;
            EXPECT_EQ(m_card.block.get<uint32_t>(8), 0x1234u);
        }
        close();
    }
}

TEST_F(KernelDevice, AReaderCannotStoreIntoTheBlock)
{
    ASSERT_EQ(open(ModeRead, m_size), Success);
    EXPECT_DEATH(static_cast<volatile uint32_t*>(m_block)[2] = 1, "");
    close();
}

} // namespace
