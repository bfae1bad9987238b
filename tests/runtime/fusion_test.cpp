// Modules are fused and separated by way of their plug-in, and the fused device has a row while it has
// children.
#include <gtest/gtest.h>

#include "sim/kernel.h"
#include "tests/support/fake_driver/fake_driver.h"

namespace {

constexpr uint32_t kFusable = ProductKODA161; // a KODA module
constexpr uint32_t kCard = ProductKX679;

class Fusion : public testing::Test {
protected:
    static ErrorCode create(const std::vector<int32_t>& children, int32_t* fused)
    {
        return KvxFusionDeviceCreate(uint32_t(children.size()), children.data(), fused);
    }

    static bool exists(int32_t number)
    {
        int32_t product = 0;
        return QueryDeviceFieldI32DB(number, DFN_PRODID, &product) == Success;
    }

    sim::Kernel m_kernel;
    PlugInExport<FakeFusion> m_plugIn{"fakefusion", "fakeFusion"};
    const ZelGlobalFunctions& m_functions = *KvxOrvelloLibInitialize()->global;
    const int32_t m_card = addDevice("zelkx679", "Card", kCard);
    const int32_t m_first = addDevice("zelkoda", "First", kFusable);
    const int32_t m_second = addDevice("zelkoda", "Second", kFusable);
    int32_t m_fused = 77;
};

TEST_F(Fusion, LastsAsLongAsItHasChildren)
{
    ASSERT_EQ(create({m_first, m_second}, &m_fused), Success);
    EXPECT_EQ(m_functions.KvxIsFusionDevice(m_fused), Success);
    EXPECT_EQ(m_functions.KvxIsFusionDevice(m_first), ErrorDeviceNotFusionable);
    EXPECT_EQ(m_functions.KvxIsFusionDevice(4000), ErrorDeviceNotExist);
    EXPECT_EQ(KvxFusionDeviceAddChildren(m_fused, 1, &m_first), Success);
    int32_t children[3];
    int32_t count = 3;
    EXPECT_EQ(KvxFusionDeviceGetChildren(m_fused, &count, children), Success);
    EXPECT_EQ(count, 3);

    EXPECT_EQ(KvxFusionDeviceDeleteChildren(m_fused, 2, children), Success);
    EXPECT_TRUE(exists(m_fused));
    EXPECT_EQ(KvxFusionDeviceDeleteChildren(m_fused, 1, children), Success);
    EXPECT_FALSE(exists(m_fused));
}

TEST_F(Fusion, LeavesNothingWhenItFails)
{
    const int32_t next = m_second + 1; // the number that a fused device would get
    EXPECT_EQ(create({m_first}, nullptr), ErrorBufferIsNull);
    EXPECT_EQ(create({}, &m_fused), ErrorBufferTooSmall);
    EXPECT_EQ(KvxFusionDeviceCreate(1, nullptr, &m_fused), ErrorBufferIsNull);
    EXPECT_EQ(create({4000}, &m_fused), ErrorDeviceNotExist);
    EXPECT_EQ(create({m_card}, &m_fused), ErrorDeviceUnrecognized);
    m_plugIn->fused = ErrorUndefined;
    EXPECT_EQ(create({m_first}, &m_fused), ErrorUndefined);
    m_plugIn->checked = ErrorDeviceNotFusionable;
    EXPECT_EQ(create({m_first}, &m_fused), ErrorDeviceNotFusionable);
    EXPECT_EQ(m_fused, -1);
    EXPECT_FALSE(exists(next));

    EXPECT_EQ(m_functions.KvxDeviceFusionableCheck(m_first, 1, &m_second), ErrorDeviceNotFusionable);
    EXPECT_EQ(m_functions.KvxDeviceFusionableCheck(m_card, 1, &m_second), ErrorFuncNotSpted);
    EXPECT_EQ(KvxFusionDeviceAddChildren(m_first, 1, nullptr), ErrorBufferIsNull);
    EXPECT_EQ(KvxFusionDeviceDeleteChildren(m_first, 1, nullptr), ErrorBufferIsNull);
    EXPECT_EQ(KvxFusionDeviceGetChildren(m_first, nullptr, nullptr), ErrorBufferIsNull);
}

} // namespace
