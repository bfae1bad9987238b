// Clocked digital input and output, through the C functions, on a scripted module.
#include <gmock/gmock.h>

#include <numeric>

#include "sim/kernel.h"
#include "tests/support/log.h"
#include "tests/support/mock_modules.h"
#include "tests/support/select_fake.h"

using testing::_;
using testing::DoAll;
using testing::ElementsAre;
using testing::Eq;
using testing::NiceMock;
using testing::Pair;
using testing::Return;
using testing::SetArgReferee;

namespace {

constexpr SignalDrop kSomeSource = SignalChassisLine0;

class BufferedDigitalControl : public testing::Test {
protected:
    BufferedDigitalControl()
    {
        m_device.modules[{DaqDio, 0}] = &m_dio;
        m_dio.set(CFG_FeatureChannelNumberMax, 31);
        m_dio.set(CFG_FeatureDiConvertClockSources, kSomeSource);
        m_dio.set(CFG_FeatureDoConvertClockSources, kSomeSource);
        for (PropertyId id : {CFG_DiScanPortCount, CFG_DoScanPortCount}) {
            m_dio.set(id, 4);
        }
        ON_CALL(m_dio, BfdDiPrepare)
            .WillByDefault(DoAll(SetArgReferee<0>(kLength), SetArgReferee<1>(m_buffer), Return(Success)));
        ON_CALL(m_dio, BfdDoPrepare)
            .WillByDefault(DoAll(SetArgReferee<0>(kLength), SetArgReferee<1>(m_buffer), Return(Success)));
    }
    ~BufferedDigitalControl() override { TDaqCtrlBase_Dispose(m_control); }

    void select(ControlKindBit kind)
    {
        m_control = TDaqCtrlBase_Create(kind);
        ASSERT_EQ(selectFake(m_control, m_device), Success);
    }

    static constexpr uint32_t kLength = 100;

    sim::Kernel m_kernel;
    FakeDevice m_device;
    NiceMock<MockDio> m_dio;
    uint8_t m_buffer[kLength] = {};
    DaqCtrlBaseImpl* m_control = nullptr;
};

TEST_F(BufferedDigitalControl, CountsDelaysInScans)
{
    const struct {
        ControlKindBit kind;
        TriggerImpl* (*trigger)(DaqCtrlBaseImpl*, int32_t);
        ErrorCode (*prepare)(DaqCtrlBaseImpl*);
        PropertyId method;
        PropertyId delay;
    } cases[] = {
        {CtrlBufferedDi, TBufferedDiCtrl_getTrigger, TBufferedDiCtrl_Prepare, CFG_FeatureDiPortScanMethod,
         CFG_DiTrigger1DelayCount},
        {CtrlBufferedDo, TBufferedDoCtrl_getTrigger, TBufferedDoCtrl_Prepare, CFG_FeatureDoPortScanMethod,
         CFG_DoTrigger1DelayCount},
    };
    m_dio.set(CFG_FeatureDiTriggersCount, 2);
    for (const auto& row : cases) {
        m_dio.set(row.method, SamplingInTurn); // the device counts samples
        m_dio.set(row.delay, 12);
        TDaqCtrlBase_Dispose(m_control);
        select(row.kind);
        TriggerImpl* trigger = row.trigger(m_control, 1);
        EXPECT_EQ(TTrigger_getDelayCount(trigger), 3);
        TTrigger_setDelayCount(trigger, 10);
        EXPECT_EQ(row.prepare(m_control), Success);
        EXPECT_EQ(m_dio.get<int32_t>(row.delay), 40);
        EXPECT_EQ(TTrigger_getDelayCount(trigger), 10);
        EXPECT_EQ(row.trigger(m_control, 2), nullptr);
    }
}

TEST_F(BufferedDigitalControl, HandsWholeScansToAHandler)
{
    Log<BfdDiEventArgs> heard;
    m_dio.addEvent(EvtBufferedDiDataReady);
    select(CtrlBufferedDi);
    TDaqCtrlBase_addEventHandler(
        m_control, EvtBufferedDiDataReady,
        [](void* sender, void* args, void* heard) {
            uint8_t data[kLength];
            const auto& event = *static_cast<BfdDiEventArgs*>(args);
            TBufferedDiCtrl_GetData(static_cast<DaqCtrlBaseImpl*>(sender), event.Count, data, 0, nullptr,
                                    nullptr, nullptr, nullptr);
            static_cast<Log<BfdDiEventArgs>*>(heard)->add(event);
        },
        &heard);
    ASSERT_EQ(TBufferedDiCtrl_Start(m_control), Success);
    EXPECT_EQ(TBufferedDiCtrl_Start(m_control), ErrorFuncBusy);

    EventStatus status = {};
    status.DiDataReady.DataCount = 11;
    status.DiDataReady.DataOffset = 40;
    EXPECT_CALL(m_dio, BfdDiGetData(Eq(8u), _, _, _, _)).WillOnce(Return(Success));
    m_dio.signal(EvtBufferedDiDataReady, status);
    const BfdDiEventArgs event = heard.next();
    EXPECT_EQ(event.Count, 8);
    EXPECT_EQ(event.Offset, 40);
    TDaqCtrlBase_Cleanup(m_control);
    EXPECT_THAT(m_dio.clears(), ElementsAre(Pair(EvtBufferedDiDataReady, 8)));
}

// With a delayed stop trigger, a record can be read when it is complete.
TEST_F(BufferedDigitalControl, ReadsADelayedRecordAsAWhole)
{
    m_dio.set(CFG_FeatureDiTriggersCount, 1);
    m_dio.set(CFG_DiTriggerSource, kSomeSource);
    m_dio.set(CFG_DiTriggerAction, TriggerStops);
    m_dio.set(CFG_DiTriggerDelayCount, 5);
    m_dio.set(CFG_DiPortSectionCount, 1);
    select(CtrlBufferedDi);
    ASSERT_EQ(TBufferedDiCtrl_Start(m_control), Success);

    uint8_t data[4];
    int32_t returned = -1;
    const auto read = [&] {
        return TBufferedDiCtrl_GetData(m_control, 4, data, 0, &returned, nullptr, nullptr, nullptr);
    };
    ON_CALL(m_dio, BfdDiGetData).WillByDefault(Return(WarningRecordEnd));
    EXPECT_EQ(read(), WarningFuncTimeout);
    EXPECT_EQ(returned, 0);

    EventStatus status = {};
    status.DiDataReady.RecordCount = 1;
    m_dio.setStatus(EvtBufferedDiStopped, status);
    EXPECT_EQ(read(), WarningRecordEnd);
    EXPECT_EQ(returned, 4);
    EXPECT_EQ(read(), WarningFuncTimeout);
}

TEST_F(BufferedDigitalControl, FillsTheOutputsRing)
{
    EventStatus status = {};
    status.DiDataReady.DataOffset = 70;
    m_dio.setStatus(EvtBufferedDoDataTransmitted, status);
    select(CtrlBufferedDo);
    std::vector<uint8_t> data(2 * kLength);
    std::iota(data.begin(), data.end(), 0);
    EXPECT_EQ(TBufferedDoCtrl_SetData(m_control, int32_t(data.size()), data.data()), WarningParamOutOfRange);
    for (uint32_t i = 0; i < kLength; i++) {
        ASSERT_EQ(m_buffer[(70 + i) % kLength], i);
    }
    EXPECT_THAT(m_dio.clears(), ElementsAre(Pair(EvtBufferedDoDataTransmitted, kLength)));
}

TEST_F(BufferedDigitalControl, PlaysSectionsOnceAndTheRestForEver)
{
    select(CtrlBufferedDo);
    EXPECT_EQ(TBufferedDoCtrl_RunOnce(m_control), ErrorPropValueConflict);
    EXPECT_EQ(TBufferedDoCtrl_Start(m_control), ErrorFuncNotInited);
    ASSERT_EQ(TBufferedDoCtrl_Prepare(m_control), Success);

    const testing::InSequence inSequence;
    EXPECT_CALL(m_dio, BfdDoRun);
    EXPECT_CALL(m_dio, BfdDoRunOnce(false));
    EXPECT_CALL(m_dio, BfdDoRunOnce(true));
    EXPECT_EQ(TBufferedDoCtrl_Start(m_control), Success);
    EXPECT_EQ(TDaqCtrlBase_getState(m_control), Running);
    TBufferedDoCtrl_Release(m_control);

    m_dio.set(CFG_DoPortSectionCount, 1);
    m_dio.set(CFG_DoPortCycles, 1);
    ASSERT_EQ(TBufferedDoCtrl_Prepare(m_control), Success);
    EXPECT_EQ(TBufferedDoCtrl_RunOnce(m_control), Success);
    EXPECT_EQ(TDaqCtrlBase_getState(m_control), Stopped);
    EXPECT_EQ(TBufferedDoCtrl_Start(m_control), Success);
}

} // namespace
