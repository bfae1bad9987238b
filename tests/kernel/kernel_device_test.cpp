// Kernel devices: how a device's node is opened, and what it takes to refuse it.
#include <gmock/gmock.h>

#include <string.h>

#include "linux/ioctls.h"
#include "sim/kernel.h"
#include "user/zelutil.h"

using testing::ElementsAre;
using testing::Pair;

namespace {

class KernelDevice : public testing::Test {
protected:
    ErrorCode open(AccessMode mode, uint32_t size, int32_t number = 0)
    {
        return DeviceOpenKernDevice(uint32_t(number), uint32_t(mode), size, &m_device, &m_block);
    }

    void close() { DeviceCloseKernDevice(m_size, m_device, m_block); }

    sim::Kernel m_kernel;
    sim::Card& m_card = m_kernel.plugIn(ProductKX679);
    const uint32_t m_size = m_card.family.blockSize;
    DEVFD m_device = -1;
    void* m_block = nullptr;
};

TEST_F(KernelDevice, OpensInEveryMode)
{
    for (AccessMode mode : {ModeRead, ModeWrite, ModeWriteWithReset, ModeWriteShared}) {
        m_card.forgetRequests();
        ASSERT_EQ(open(mode, m_size), Success);
        EXPECT_EQ(static_cast<const uint32_t*>(m_block)[1], ProductKX679);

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

TEST_F(KernelDevice, RegistersAreReachedInAlignedPieces)
{
    ASSERT_EQ(open(ModeWrite, m_size), Success);
    std::vector<std::pair<uint64_t, uint32_t>> pieces;
    m_card.answer(IOCTL_DEV_DBG_REG_IN, [&](const sim::Request& request) {
        pieces.push_back({request.get<uint64_t>(0), request.get<uint32_t>(8)});
        request.reply<uint32_t>(12, 0x44332211);
        return 0;
    });
    uint8_t data[8] = {};
    EXPECT_EQ(DeviceDbgReadRegisters(m_device, 0x1001, 7, data), Success);
    EXPECT_THAT(pieces, ElementsAre(Pair(0x1001, 1), Pair(0x1002, 2), Pair(0x1004, 4)));
    EXPECT_THAT(data, ElementsAre(0x11, 0x11, 0x22, 0x11, 0x22, 0x33, 0x44, 0));

    m_card.refuse(IOCTL_DEV_DBG_REG_IN);
    EXPECT_NE(DeviceDbgReadRegisters(m_device, 0x1001, 7, data), Success);
    close();
}

TEST_F(KernelDevice, AReaderCannotStoreIntoTheBlock)
{
    ASSERT_EQ(open(ModeRead, m_size), Success);
    EXPECT_DEATH(static_cast<volatile uint32_t*>(m_block)[2] = 1, "");
    close();
}

} // namespace
