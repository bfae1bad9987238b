// Devices and modules as a program uses them by their handles, on a simulated card and its real driver.
#include "kvx_functions.h"

#include <gtest/gtest.h>

#include "sim/kernel.h"
#include "sim/modules/analog_input.h"
#include "user/zelutil.h"

namespace {

class Handles : public testing::Test {
protected:
    void SetUp() override { ASSERT_EQ(KvxDeviceOpen(m_card.number, ModeWrite, &m_device), Success); }
    void TearDown() override { KvxDeviceClose(m_device); }

    void* module(ModuleType type)
    {
        void* module = nullptr;
        EXPECT_EQ(KvxDeviceGetModuleHandle(m_device, type, 0, &module), Success);
        return module;
    }

    sim::Kernel m_kernel;
    sim::Card& m_card = m_kernel.plugIn(ProductKX679);
    void* m_device = nullptr;
};

TEST_F(Handles, ReadSamplesAndProperties)
{
    m_card.module<sim::AnalogInput>()->connect(2, sim::constant(1.25));
    void* const inputs = module(DaqAi);
    double volts = 0;
    EXPECT_EQ(KvxAiReadSamples(inputs, 2, 1, nullptr, &volts), Success);
    EXPECT_NEAR(volts, 1.25, 0.001);

    int32_t highest = 0;
    uint32_t length = 0;
    EXPECT_EQ(KvxPropertyRead(inputs, CFG_FeatureChannelNumberMax, 4, &highest, &length, nullptr), Success);
    EXPECT_EQ(highest, 15);
    EXPECT_EQ(KvxPropertyRead(inputs, CFG_FeatureVrgTypes, 0, nullptr, &length, nullptr), Success);
    EXPECT_EQ(length, 11 * sizeof(ValueRange));
    EXPECT_EQ(KvxPropertyRead(inputs, CFG_DeviceWdtTime, 4, &highest, &length, nullptr), ErrorPropNotSpted);
    EXPECT_EQ(length, 0u);

    UpdateDeviceFieldADB(m_card.number, DFN_DESC, "");
    length = 1;
    EXPECT_EQ(KvxPropertyRead(m_device, CFG_Description, 0, nullptr, &length, nullptr), ErrorConfigDataLost);
    EXPECT_EQ(length, 0u);
}

TEST_F(Handles, EndWithTheLastClose)
{
    void* const inputs = module(DaqAi);
    void* again = nullptr;
    ASSERT_EQ(KvxDeviceOpen(m_card.number, ModeWriteWithReset, &again), Success);
    EXPECT_EQ(again, m_device);
    EXPECT_EQ(KvxDeviceClose(again), Success);
    EXPECT_EQ(KvxDeviceReset(m_device, 1), Success);

    EXPECT_EQ(KvxDeviceClose(m_device), Success);
    double volts = 0;
    EXPECT_EQ(KvxAiReadSamples(inputs, 0, 1, nullptr, &volts), ErrorHandleNotValid);
    EXPECT_EQ(KvxDeviceReset(m_device, 1), ErrorHandleNotValid);
    EXPECT_EQ(KvxDeviceClose(m_device), Success); // once too often
    EXPECT_EQ(KvxDeviceClose(nullptr), ErrorHandleNotValid);
    EXPECT_EQ(KvxDeviceClose(&volts), ErrorHandleNotValid);
}

TEST_F(Handles, AreWhatControlsWorkWith)
{
    DaqCtrlBaseImpl* const control = TDaqCtrlBase_Create(CtrlInstantAi);
    const DeviceInformation device = {m_card.number, ModeRead, 0, L""};
    ASSERT_EQ(TDaqCtrlBase_setSelectedDevice(control, &device), Success);
    void* const inputs = TDaqCtrlBase_getModule(control);
    int32_t value = 0;
    EXPECT_EQ(KvxPropertyRead(inputs, CFG_FeatureChannelNumberMax, 4, &value, nullptr, nullptr), Success);
    EXPECT_EQ(KvxPropertyWrite(inputs, CFG_ScanChannelCount, 4, &value, 0), ErrorPrivilegeNotHeld);
    TDaqCtrlBase_Dispose(control);
    EXPECT_EQ(KvxPropertyWrite(inputs, CFG_ScanChannelCount, 4, &value, 0), ErrorHandleNotValid);
}

TEST_F(Handles, ListTheDeviceTable)
{
    int32_t number = 0;
    wchar_t description[MAX_DEVICE_DESC_LEN];
    EXPECT_EQ(KvxDeviceGetLinkageInfo(0, 0, &number, description, nullptr), Success);
    EXPECT_EQ(number, m_card.number);
    EXPECT_STREQ(description, L"KX-679,BID#0");
    EXPECT_EQ(KvxDeviceGetLinkageInfo(0, 1, &number, description, nullptr), ErrorDeviceNotExist);
    EXPECT_EQ(number, -1);
    EXPECT_STREQ(description, L"");
}

TEST(Texts, ComeFromTheDatabase)
{
    sim::Kernel kernel;
    wchar_t text[MAX_VRG_DESC_LEN];
    int32_t value = 0;
    EXPECT_EQ(KvxEnumToString(L"SignalCountingType", PulseDirection, MAX_VRG_DESC_LEN, text), Success);
    EXPECT_EQ(KvxStringToEnum(L"CountingType", text, &value), Success);
    EXPECT_EQ(value, PulseDirection);

    MathInterval range;
    EXPECT_EQ(KvxGetValueRangeInformation(V_Neg5To5, sizeof text, text, &range, nullptr), Success);
    EXPECT_TRUE(range.Max == 5);

    EXPECT_EQ(KvxGetValueRangeInformation(Bridge_Strain, sizeof text, text, &range, &value), Success);
    EXPECT_STREQ(text, L"Strain");
    EXPECT_EQ(value, UnitNone);
    EXPECT_EQ(KvxGetSignalConnectionInformation(SignalSharedGate0 + 3, sizeof text, text, nullptr), Success);
    EXPECT_STREQ(text, L"Shared counter gate 3");

    const int32_t classes[][2] = {
        {-1, SignalClassGeneral},
        {SignalNone, SignalClassInternal},
        {SignalLastInternal, SignalClassInternal},
        {SignalLastInternal + 1, SignalClassGeneral},
        {SignalFirstReserved, SignalClassReserved},
        {SignalLastReserved, SignalClassReserved},
        {SignalLastReserved + 1, SignalClassGeneral},
    };
    for (const auto& [signal, expected] : classes) {
        EXPECT_EQ(KvxGetSignalConnectionInformation(SignalDrop(signal), 0, nullptr, &value), Success);
        EXPECT_EQ(value, expected) << signal;
    }
    EXPECT_DOUBLE_EQ(KvxTranslateTemperatureScale(DegreesRankine, 100), 671.67);
}

TEST(Texts, TellWhatEachResultMeans)
{
    sim::Kernel kernel;
    wchar_t text[128];
    for (const auto& [first, last] : {std::pair(Success, Success),
                                      {WarningIntrNotAvailable, WarningFileMismatch},
                                      {ErrorHandleNotValid, ErrorNotCompatible},
                                      {ErrorUndefined, ErrorUndefined}}) {
        for (int32_t code = first; code <= last; code++) {
            EXPECT_EQ(KvxEnumToString(L"ErrorCode", code, std::size(text), text), Success)
                << std::hex << code;
        }
    }
    KvxEnumToString(L"ErrorCode", ErrorDeviceNotExist, std::size(text), text);
    EXPECT_STREQ(text, L"There is no such device");
}

} // namespace
