// The channels of an analog input: settings that the hardware ties to those of other channels, and texts.
#include <gmock/gmock.h>

#include <array>

#include "sim/kernel.h"
#include "tests/support/fake_module.h"
#include "tests/support/select_fake.h"

using testing::ElementsAre;

namespace {

class Inputs : public FakeModule<DaqAiModule> {
public:
    ErrorCode ReadSamples(uint32_t, uint32_t, void*, double*) override { return Success; }
};

class AnalogInputChannel : public testing::Test {
protected:
    AnalogInputChannel()
    {
        m_device.modules[{DaqAi, 0}] = &m_inputs;
        m_inputs.set(CFG_FeatureChannelNumberMax, 3);
        m_inputs.set(CFG_OrderOfChannels, 0, 1, 2, 0);
        EXPECT_EQ(selectFake(m_control, m_device), Success);
    }
    ~AnalogInputChannel() override { TDaqCtrlBase_Dispose(m_control); }

    AiChannelImpl* channel(int32_t number)
    {
        return static_cast<AiChannelImpl*>(TArray_getItem(TAiCtrlBase_getChannels(m_control), number));
    }
    std::array<int32_t, 4> setting(PropertyId id) { return m_inputs.get<std::array<int32_t, 4>>(id); }

    sim::Kernel m_kernel;
    FakeDevice m_device;
    Inputs m_inputs;
    DaqCtrlBaseImpl* m_control = TDaqCtrlBase_Create(CtrlInstantAi);
};

TEST_F(AnalogInputChannel, ShareAValueRange)
{
    const struct {
        bool overall;
        AiSignalType type;
        int32_t channel;
        std::array<int32_t, 4> ranges;
    } cases[] = {
        {false, ConnectionSingleEnded, 0, {V_0To5, V_0To10, V_0To10, V_0To10}},
        {false,
         ConnectionDifferential,
         0,
         {V_0To5, V_0To10, V_0To10, V_0To5}}, // with the same logical number
        {false, ConnectionDifferential, 1, {V_0To10, V_0To5, V_0To10, V_0To10}},
        {true, ConnectionSingleEnded, 3, {V_0To5, V_0To5, V_0To5, V_0To5}},
    };
    for (const auto& expected : cases) {
        m_inputs.set(CFG_FeatureOverallVrgType, int32_t(expected.overall));
        m_inputs.set(CFG_ConnectionTypeOfChannels, expected.type, expected.type, expected.type,
                     expected.type);
        m_inputs.set(CFG_VrgTypeOfChannels, V_0To10, V_0To10, V_0To10, V_0To10);
        EXPECT_EQ(TAiChannel_setValueRange(channel(expected.channel), V_0To5), Success);
        EXPECT_EQ(setting(CFG_VrgTypeOfChannels), expected.ranges);
    }
    m_inputs.set(CFG_VrgTypeOfChannels, V_0To10, V_0To5, V_0To5, V_0To5);
    EXPECT_EQ(TAiChannel_setValueRange(channel(3), V_0To5), Success); // which this one has already
    EXPECT_EQ(setting(CFG_VrgTypeOfChannels), std::end(cases)[-1].ranges);
    const size_t writes = m_inputs.writes().size();
    EXPECT_EQ(TAiChannel_setValueRange(channel(0), V_0To5), Success);
    m_inputs.refuseRead(CFG_VrgTypeOfChannels, ErrorDeviceIoTimeOut);
    EXPECT_EQ(TAiChannel_setValueRange(channel(0), V_0To10), ErrorDeviceIoTimeOut);
    EXPECT_EQ(m_inputs.writes().size(), writes);
}

TEST_F(AnalogInputChannel, ShareASignalType)
{
    const struct {
        bool overall;
        AiSignalType offered[2];
        std::array<int32_t, 4> types;
    } cases[] = {
        {false,
         {ConnectionSingleEnded, ConnectionDifferential},
         {ConnectionSingleEnded, ConnectionSingleEnded, ConnectionDifferential, ConnectionDifferential}},
        {false,
         {ConnectionDifferential, ConnectionPseudoDifferential},
         {ConnectionSingleEnded, ConnectionSingleEnded, ConnectionSingleEnded, ConnectionDifferential}},
        {true,
         {ConnectionSingleEnded, ConnectionDifferential},
         {ConnectionDifferential, ConnectionDifferential, ConnectionDifferential, ConnectionDifferential}},
    };
    for (const auto& expected : cases) {
        m_inputs.set(CFG_FeatureOverallConnection, int32_t(expected.overall));
        m_inputs.set(CFG_FeatureConnectionTypes, expected.offered[0], expected.offered[1]);
        m_inputs.set(CFG_ConnectionTypeOfChannels, ConnectionSingleEnded, ConnectionSingleEnded,
                     ConnectionSingleEnded, ConnectionSingleEnded);
        EXPECT_EQ(TAiChannel_setSignalType(channel(3), ConnectionDifferential), Success);
        EXPECT_EQ(setting(CFG_ConnectionTypeOfChannels), expected.types);
    }
}

TEST_F(AnalogInputChannel, TellWhatConnectionsThereAre)
{
    AiFeaturesImpl* features = TAiCtrlBase_getFeatures(m_control);
    const auto channelType = [&](auto... types) {
        m_inputs.set(CFG_FeatureConnectionTypes, types...);
        return TAiFeatures_getChannelType(features);
    };
    m_inputs.set(CFG_FeatureOverallConnection, 0);
    EXPECT_EQ(channelType(ConnectionSingleEnded), ChannelsSingleEnded);
    EXPECT_EQ(channelType(ConnectionDifferential), ChannelsDifferential);
    EXPECT_EQ(channelType(ConnectionDifferential, ConnectionPseudoDifferential), ChannelsDifferential);
    EXPECT_EQ(channelType(ConnectionSingleEnded, ConnectionDifferential), ChannelsSwitchInPairs);
    m_inputs.set(CFG_FeatureOverallConnection, 1);
    EXPECT_EQ(channelType(ConnectionSingleEnded, ConnectionDifferential), ChannelsSwitchTogether);
}

TEST_F(AnalogInputChannel, HaveADescriptionOfTheirSensor)
{
    const auto read = [&](int32_t number, int32_t room) {
        std::wstring text(size_t(room), L'-');
        int32_t length = room;
        const ErrorCode result = TAiChannel_getSensorDescription(channel(number), &length, text.data());
        return std::tuple(result, length, text);
    };
    const auto set = [&](int32_t number, const wchar_t* text) {
        return TAiChannel_setSensorDescription(channel(number), 0, text);
    };
    EXPECT_EQ(set(0, L"a"), ErrorPropNotSpted);
    m_inputs.set(CFG_SensorDescriptionOfChannels, L"{a}{bc}");
    EXPECT_EQ(read(1, 4), std::tuple(Success, 3, std::wstring(L"bc\0-", 4)));
    EXPECT_EQ(read(1, 2), std::tuple(ErrorBufferTooSmall, 3, L"bc"));
    EXPECT_EQ(std::get<0>(read(2, 4)), ErrorParamOutOfRange);

    EXPECT_EQ(set(0, L"a"), Success);
    EXPECT_EQ(m_inputs.writes().size(), 0u);
    EXPECT_EQ(set(0, L"xyz"), Success);
    EXPECT_EQ(m_inputs.writes().back().value.size(), 10 * sizeof(wchar_t));
    EXPECT_EQ(read(1, 4), std::tuple(Success, 3, std::wstring(L"bc\0-", 4)));
    EXPECT_EQ(set(0, L"x}{y"), ErrorParamFmtUnexpted); // would become the next channel's
    EXPECT_EQ(set(0, nullptr), ErrorBufferIsNull);
    m_inputs.set(CFG_SensorDescriptionOfChannels, L"{a");
    EXPECT_EQ(set(0, L"b"), ErrorParamFmtUnexpted);
}

TEST_F(AnalogInputChannel, HaveColdJunctionsWhereTheyMeasureTemperatures)
{
    m_inputs.set(CFG_FeatureVrgTypes, V_0To10, V_0To30);
    EXPECT_EQ(TInstantAiCtrl_getCjc(m_control), nullptr);
    m_inputs.set(CFG_FeatureVrgTypes, V_0To10, Ktype_0To1370C);
    m_inputs.set(CFG_CjcValue, 20.0);
    CjcSettingImpl* coldJunction = TInstantAiCtrl_getCjc(m_control);
    ASSERT_NE(coldJunction, nullptr);
    EXPECT_EQ(TCjcSetting_setValue(coldJunction, 21.5), Success);
    EXPECT_EQ(m_inputs.get<double>(CFG_CjcValue), 21.5);
}

} // namespace
