// No argument of a caller ends the process: null pointers and negative counts are refused.
#include <gtest/gtest.h>

#include "kvx_functions.h"
#include "sim/kernel.h"

namespace {

class Arguments : public testing::Test {
protected:
    ~Arguments() override
    {
        for (DaqCtrlBaseImpl* control : m_controls) {
            TDaqCtrlBase_Dispose(control);
        }
    }

    DaqCtrlBaseImpl* unbound(ControlKindBit kind)
    {
        return m_controls.emplace_back(TDaqCtrlBase_Create(kind));
    }
    DaqCtrlBaseImpl* onCard(ControlKindBit kind)
    {
        DaqCtrlBaseImpl* const control = unbound(kind);
        const DeviceInformation device = {m_card.number, ModeWrite, 0, L""};
        EXPECT_EQ(TDaqCtrlBase_setSelectedDevice(control, &device), Success);
        return control;
    }

    sim::Kernel m_kernel;
    sim::Card& m_card = m_kernel.plugIn(ProductKX679);
    std::vector<DaqCtrlBaseImpl*> m_controls;
};

TEST_F(Arguments, MustHavePlaceForResults)
{
    DaqCtrlBaseImpl* const input = onCard(CtrlWaveformAi);
    auto* const channel = static_cast<AiChannelImpl*>(TArray_getItem(TAiCtrlBase_getChannels(input), 0));
    int32_t number = 0;
    const ErrorCode results[] = {
        TAiFeatures_getConvertClockRange(TAiCtrlBase_getFeatures(input), nullptr),
        TAiChannel_getScaleTable(channel, nullptr, nullptr),
        TAiChannel_getSensorDescription(channel, nullptr, nullptr),
        TWaveformAiCtrl_GetBufferStatus(input, nullptr, &number),
        TBufferedDoCtrl_GetBufferStatus(unbound(CtrlBufferedDo), &number, nullptr),
        TBfdEcCtrl_getBufferStatus(unbound(CtrlBfdEventCounter), 0, nullptr, nullptr),
        TInstantDiCtrl_ReadAny(unbound(CtrlInstantDi), 0, 1, nullptr),
        KvxDiSnapStart(TDaqCtrlBase_getModule(onCard(CtrlInstantDi)), EvtDiInterrupt, 0, 1, nullptr),
    };
    for (const ErrorCode& result : results) {
        EXPECT_EQ(result, ErrorBufferIsNull) << &result - results;
    }
    // These have no result, and do nothing.
    TDaqCtrlBase_getSelectedDevice(input, nullptr);
    TCntrFeatures_getOsDelayCountRange(TCntrCtrlBase_getFeatures(unbound(CtrlOneShot)), nullptr);
}

TEST_F(Arguments, MustHaveAnObject)
{
    DaqCtrlBaseImpl* const input = onCard(CtrlWaveformAi);
    auto* const channel = static_cast<AiChannelImpl*>(TArray_getItem(TAiCtrlBase_getChannels(input), 1000));
    ASSERT_EQ(channel, nullptr);
    EXPECT_EQ(TAiChannel_setValueRange(channel, V_Neg10To10), ErrorHandleNotValid);
    EXPECT_EQ(TAiChannel_getValueRange(channel), 0);
    EXPECT_EQ(TTrigger_setSource(TWaveformAiCtrl_getTrigger(input, 4), SignalNone), ErrorHandleNotValid);
    EXPECT_EQ(TDioPort_setDirection(nullptr, AllLinesOut), ErrorHandleNotValid);
    EXPECT_EQ(TWaveformAiCtrl_Start(nullptr), ErrorHandleNotValid);
    EXPECT_EQ(TArray_getItem(nullptr, 0), nullptr);
    TDaqCtrlBase_Dispose(nullptr);
}

TEST_F(Arguments, CountNothingNegative)
{
    double values[16] = {};
    uint8_t bytes[16] = {};
    const ErrorCode results[] = {
        TInstantAiCtrl_ReadAny(onCard(CtrlInstantAi), 0, -1, nullptr, values),
        TInstantAoCtrl_WriteAny(unbound(CtrlInstantAo), 0, -1, nullptr, values),
        TInstantDiCtrl_ReadAny(unbound(CtrlInstantDi), 0, -1, bytes),
        TInstantDoCtrl_WriteAny(unbound(CtrlInstantDo), 0, -1, bytes),
        TFreqMeterCtrl_Read(unbound(CtrlFreqMeter), -1, values),
    };
    for (const ErrorCode& result : results) {
        EXPECT_EQ(result, ErrorParamOutOfRange) << &result - results;
    }
}

// The sanitized builds see an overflow.
TEST_F(Arguments, MayLieAtTheEndsOfTheirType)
{
    DaqCtrlBaseImpl* const waveform = onCard(CtrlWaveformAi);
    TRecord_setSectionLength(TWaveformAiCtrl_getRecord(waveform), INT32_MAX);
    EXPECT_GT(TScanChannel_getSamples(TBufferedAiCtrl_getScanChannel(onCard(CtrlBufferedAi))), 0);
    for (int32_t id : {INT32_MIN, INT32_MAX}) {
        EXPECT_EQ(
            KvxPropertyRead(TDaqCtrlBase_getModule(waveform), PropertyId(id), 0, nullptr, nullptr, nullptr),
            ErrorPropNotSpted);
        TDaqCtrlBase_removeEventHandler(unbound(CtrlBfdEventCounter), EventId(id), nullptr, nullptr);
    }

    void* device = nullptr;
    void* lines = nullptr;
    ASSERT_EQ(KvxDeviceOpen(m_kernel.plugIn(ProductKODA161).number, ModeWrite, &device), Success);
    ASSERT_EQ(KvxDeviceGetModuleHandle(device, DaqDio, 0, &lines), Success);
    for (int32_t number : {INT32_MIN, INT32_MAX}) {
        EXPECT_EQ(KvxPropertyRead(device, PropertyId(number), 0, nullptr, nullptr, nullptr),
                  ErrorPropNotSpted);
        EXPECT_EQ(KvxPropertyWrite(lines, CFG_DiTriggerSource, sizeof number, &number, 0),
                  ErrorPropValueNotSpted);
    }
    KvxDeviceClose(device);
}

TEST_F(Arguments, CannotCloseTheDeviceOfAControl)
{
    DaqCtrlBaseImpl* const input = onCard(CtrlInstantAi);
    void* device = nullptr;
    ASSERT_EQ(KvxDeviceOpen(m_card.number, ModeWrite, &device), Success);
    EXPECT_EQ(KvxDeviceClose(device), Success);
    EXPECT_EQ(KvxDeviceClose(device), Success);
    double volts = 0;
    EXPECT_EQ(TInstantAiCtrl_ReadAny(input, 0, 1, nullptr, &volts), Success);
}

} // namespace
