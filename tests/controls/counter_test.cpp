// The counter controls as a program uses them, on a counter module that the test scripts.
#include <gtest/gtest.h>

#include <future>
#include <thread>

#include "sim/kernel.h"
#include "tests/support/heard_events.h"
#include "tests/support/mock_modules.h"
#include "tests/support/select_fake.h"

using testing::_;
using testing::InSequence;
using testing::Mock;
using testing::NiceMock;
using testing::Return;

namespace {

// Four counters that can do everything, but counter 3 can only count events.
class CounterControl : public testing::Test {
protected:
    CounterControl()
    {
        m_device.modules[{DaqCounter, 0}] = &m_counters;
        m_counters.set(CFG_FeatureChannelNumberMax, 3);
        for (int32_t counter = 0; counter < 3; counter++) {
            m_counters.set(PropertyId(CFG_FeatureCapabilitiesOfCounter0 + counter), CapEventCounter,
                           CapOneShot, CapTimerPulse, CapFreqMeter, CapPwMeter, CapPwModulator, CapUdCounter,
                           CapAbsCounter);
        }
        m_counters.set(CFG_FeatureCapabilitiesOfCounter3, CapEventCounter);
    }
    void TearDown() override { TDaqCtrlBase_Dispose(m_control); }

    void select(ControlKindBit kind)
    {
        TDaqCtrlBase_Dispose(m_control);
        m_control = TDaqCtrlBase_Create(kind);
        ASSERT_EQ(selectFake(m_control, m_device), Success);
    }
    void run(int32_t start, int32_t count)
    {
        ASSERT_EQ(TCntrCtrlBase_setChannelCount(m_control, count), Success);
        ASSERT_EQ(TCntrCtrlBase_setChannelStart(m_control, start), Success);
        ASSERT_EQ(TCntrCtrlBase_setEnabled(m_control, 1), Success);
    }

    sim::Kernel m_kernel;
    FakeDevice m_device;
    NiceMock<MockCounter> m_counters;
    DaqCtrlBaseImpl* m_control = nullptr;
    HeardEvents<CntrEventArgs> m_heard;
};

TEST_F(CounterControl, StartsWithTheOperationOfItsKind)
{
    InSequence sequence;
    EXPECT_CALL(m_counters, EcStart(1, 2));
    EXPECT_CALL(m_counters, FmStart(1, 2));
    EXPECT_CALL(m_counters, OsStart(1, 2));
    EXPECT_CALL(m_counters, TmrStart(1, 2));
    EXPECT_CALL(m_counters, PiStart(1, 2));
    EXPECT_CALL(m_counters, PoStart(1, 2));
    EXPECT_CALL(m_counters, UdStart(1, 2, 1));
    EXPECT_CALL(m_counters, AbsCtStart(1, 2));
    for (ControlKindBit kind : {CtrlEventCounter, CtrlFreqMeter, CtrlOneShot, CtrlTimerPulse, CtrlPwMeter,
                                CtrlPwModulator, CtrlUdCounter, CtrlAbsCounter}) {
        select(kind);
        run(1, 2);
        EXPECT_TRUE(TCntrCtrlBase_getRunning(m_control));
    }
}

TEST_F(CounterControl, RunsWhileItIsEnabledAndHasARange)
{
    m_control = TDaqCtrlBase_Create(CtrlOneShot);
    EXPECT_EQ(TCntrCtrlBase_getChannelStart(m_control), -1);
    EXPECT_EQ(TCntrCtrlBase_setChannelStart(m_control, 0), ErrorFuncNotInited);
    EXPECT_EQ(TCntrCtrlBase_setEnabled(m_control, 1), ErrorFuncNotInited);

    select(CtrlOneShot);
    EXPECT_EQ(TCntrCtrlBase_setChannelStart(m_control, 4), ErrorParamOutOfRange);
    EXPECT_EQ(TCntrCtrlBase_setChannelStart(m_control, 3), ErrorFuncNotSpted);
    EXPECT_EQ(TCntrCtrlBase_setChannelCount(m_control, 0), ErrorParamOutOfRange);
    EXPECT_EQ(TCntrCtrlBase_setChannelCount(m_control, 5), ErrorParamOutOfRange);

    InSequence sequence;
    EXPECT_EQ(TCntrCtrlBase_setEnabled(m_control, 1), Success);
    EXPECT_FALSE(TCntrCtrlBase_getRunning(m_control));
    EXPECT_CALL(m_counters, OsStart(0, 1)).WillOnce(Return(ErrorFuncBusy));
    EXPECT_EQ(TCntrCtrlBase_setChannelStart(m_control, 0), ErrorFuncBusy);
    EXPECT_CALL(m_counters, OsStart(0, 1)); // tries again, though it is enabled already
    EXPECT_EQ(TCntrCtrlBase_setEnabled(m_control, 1), Success);
    EXPECT_EQ(TCntrCtrlBase_setEnabled(m_control, 1), Success);
    EXPECT_EQ(TCntrCtrlBase_setChannelStart(m_control, 0), Success);

    EXPECT_CALL(m_counters, CtReset(0, 1));
    EXPECT_CALL(m_counters, OsStart(0, 3));
    EXPECT_EQ(TCntrCtrlBase_setChannelCount(m_control, 3), Success);
    EXPECT_CALL(m_counters, CtReset(0, 3));
    EXPECT_EQ(TCntrCtrlBase_setChannelStart(m_control, -1), Success);
    EXPECT_FALSE(TCntrCtrlBase_getRunning(m_control));

    EXPECT_CALL(m_counters, OsStart(1, 3));
    EXPECT_EQ(TCntrCtrlBase_setChannelStart(m_control, 1), Success);
    EXPECT_CALL(m_counters, CtReset(1, 3));
    TDaqCtrlBase_Cleanup(m_control);
    EXPECT_FALSE(TCntrCtrlBase_getEnabled(m_control));
    EXPECT_EQ(TCntrCtrlBase_getChannelStart(m_control), -1);
}

TEST_F(CounterControl, RunsOnWhenItCannotBeStopped)
{
    select(CtrlOneShot);
    run(0, 1);
    EXPECT_CALL(m_counters, CtReset(0, 1))
        .WillOnce(Return(ErrorDeviceIoTimeOut))
        .WillOnce(Return(ErrorDeviceIoTimeOut))
        .WillOnce(Return(Success));
    EXPECT_EQ(TCntrCtrlBase_setChannelStart(m_control, 1), ErrorDeviceIoTimeOut);
    EXPECT_EQ(TCntrCtrlBase_setEnabled(m_control, 0), ErrorDeviceIoTimeOut);
    EXPECT_TRUE(TCntrCtrlBase_getRunning(m_control));
    EXPECT_EQ(TCntrCtrlBase_setEnabled(m_control, 0), Success);
    EXPECT_FALSE(TCntrCtrlBase_getRunning(m_control));
}

TEST_F(CounterControl, ReadsItsRangeAndKeepsTheLastGoodValues)
{
    select(CtrlPwMeter);
    run(2, 2);
    EXPECT_CALL(m_counters, PiRead(2, 2, _, _))
        .WillOnce([](auto, auto, double* high, double* low) {
            high[0] = 1, low[0] = 2, high[1] = 3, low[1] = 4;
            return Success;
        })
        .WillOnce(Return(WarningFuncTimeout));
    EXPECT_CALL(m_counters, PiRead(2, 1, _, _)).WillRepeatedly(Return(ErrorFuncBusy));
    PulseWidth widths[8] = {};
    EXPECT_EQ(TPwMeterCtrl_Read(m_control, 8, widths), WarningParamOutOfRange); // only two are there
    EXPECT_EQ(widths[1].LoPeriod, 4);
    widths[1] = {};
    EXPECT_EQ(TPwMeterCtrl_Read(m_control, 8, widths), WarningFuncTimeout);
    EXPECT_EQ(widths[1].HiPeriod, 3);

    EXPECT_EQ(TCntrCtrlBase_setChannelCount(m_control, 1), Success); // forgets them
    EXPECT_EQ(TPwMeterCtrl_Read(m_control, 1, widths), ErrorFuncBusy);
    EXPECT_EQ(widths[0].HiPeriod, 0);
    EXPECT_EQ(TPwMeterCtrl_Read(m_control, -1, widths), ErrorParamOutOfRange);
    EXPECT_EQ(TPwMeterCtrl_Read(m_control, 1, nullptr), ErrorBufferIsNull);
    EXPECT_EQ(TCntrCtrlBase_setChannelStart(m_control, -1), Success);
    EXPECT_EQ(TPwMeterCtrl_Read(m_control, 1, widths), ErrorFuncNotInited);
    TDaqCtrlBase_Cleanup(m_control);
    EXPECT_EQ(TPwMeterCtrl_Read(m_control, 1, widths), ErrorFuncNotSpted);
}

TEST_F(CounterControl, HearsTheEventsOfItsRange)
{
    for (int32_t counter = 0; counter < 4; counter++) {
        m_counters.addEvent(EventId(EvtCntOneShot0 + counter));
    }
    select(CtrlOneShot);
    run(2, 3); // counters 2, 3 and 0
    InSequence sequence;
    EXPECT_CALL(m_counters, CtReset(2, 3)); // restarts with its events armed
    EXPECT_CALL(m_counters, OsStart(2, 3));
    m_heard.listen(m_control, EvtCntOneShot2); // not an event to listen to
    m_heard.listen(m_control, EvtCntOneShot0);
    Mock::VerifyAndClearExpectations(&m_counters);

    m_counters.signal(EvtCntOneShot1); // out of the range
    m_counters.signal(EvtCntOneShot3);
    const CntrEventArgs event = m_heard.next();
    EXPECT_EQ(event.Id, EvtCntOneShot3);
    EXPECT_EQ(event.Channel, 3);
    m_counters.signal(EvtCntOneShot0);
    EXPECT_EQ(m_heard.next().Channel, 0);

    EXPECT_EQ(TCntrCtrlBase_setChannelStart(m_control, 1), Success);
    m_counters.signal(EvtCntOneShot1);
    EXPECT_EQ(m_heard.next().Channel, 1);
}

// The program changes the range while a handler works with the control.
TEST_F(CounterControl, DoesNotWaitForAHandlerThatWaitsForIt)
{
    static std::promise<void> isInHandler;
    m_counters.addEvent(EvtCntTimer0);
    select(CtrlTimerPulse);
    run(0, 1);
    TDaqCtrlBase_addEventHandler(
        m_control, EvtCntTimer0,
        [](void* sender, void*, void*) {
            isInHandler.set_value();
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
            TCntrCtrlBase_setEnabled(static_cast<DaqCtrlBaseImpl*>(sender), 0);
        },
        nullptr);
    m_counters.signal(EvtCntTimer0);
    isInHandler.get_future().get();
    EXPECT_EQ(TCntrCtrlBase_setChannelStart(m_control, 1), Success);
    EXPECT_FALSE(TCntrCtrlBase_getRunning(m_control));
}

TEST_F(CounterControl, TakesStartAndCountFromTwoThreads)
{
    select(CtrlEventCounter);
    for (int32_t round = 0; round < 300; round++) {
        const int32_t start = round % 2;
        const int32_t count = 1 + round % 3;
        auto other = std::async(std::launch::async, TCntrCtrlBase_setChannelCount, m_control, count);
        EXPECT_EQ(TCntrCtrlBase_setChannelStart(m_control, start), Success);
        EXPECT_EQ(other.get(), Success);
        ASSERT_EQ(TCntrCtrlBase_getChannelStart(m_control), start);
        ASSERT_EQ(TCntrCtrlBase_getChannelCount(m_control), count);
    }
}

class UdCounterControl : public CounterControl {
protected:
    UdCounterControl()
    {
        for (EventId event : {EvtUdIndex0, EvtUdIndex1, EvtCntPatternMatch1, EvtDiintChannel005}) {
            m_counters.addEvent(event);
        }
        m_counters.set(CFG_FeatureSnapEventSources, EvtUdIndex0, EvtDiintChannel005);
        select(CtrlUdCounter);
    }

    HeardEvents<UdCntrEventArgs> m_heardUd;
};

TEST_F(UdCounterControl, ReportsIndexPulsesAndMatches)
{
    run(0, 2);
    m_heardUd.listen(m_control, EvtUdIndex0);
    m_counters.signal(EvtUdIndex1);
    UdCntrEventArgs event = m_heardUd.next();
    EXPECT_EQ(event.Id, EvtUdIndex1);
    EXPECT_EQ(event.Length, 0);

    EXPECT_CALL(m_counters, CCmpMatchedDataGet(1, _, _)).WillOnce([](auto, uint32_t& value, uint32_t& index) {
        value = 500;
        index = 7;
        return Success;
    });
    m_counters.signal(EvtCntPatternMatch1);
    event = m_heardUd.next();
    EXPECT_EQ(event.Id, EvtCntPatternMatch1);
    ASSERT_EQ(event.Length, 2);
    EXPECT_EQ(event.Data[0], 500u);
    EXPECT_EQ(event.Data[1], 7u);
}

TEST_F(UdCounterControl, SnapsAllUpDownCounters)
{
    uint32_t counts[] = {10, 11, 12};
    const auto snap = [&](auto, auto, auto, uint32_t** snapped, auto) {
        *snapped = counts;
        return Success;
    };
    EXPECT_EQ(TUdCounterCtrl_SnapStart(m_control, EvtDiintChannel005), ErrorFuncNotInited);
    run(0, 1);
    m_heardUd.listen(m_control, EvtUdIndex0);
    EXPECT_EQ(TUdCounterCtrl_SnapStart(m_control, EvtUdIndex1), ErrorParamNotSpted);
    EXPECT_CALL(m_counters, CtSnapStart(EvtDiintChannel005, 0, 1, _, _)).WillOnce(snap);
    EXPECT_EQ(TUdCounterCtrl_SnapStart(m_control, EvtDiintChannel005), Success);
    EXPECT_EQ(TUdCounterCtrl_SnapStart(m_control, EvtDiintChannel005), Success);
    m_counters.signal(EvtDiintChannel005);
    const UdCntrEventArgs event = m_heardUd.next();
    EXPECT_EQ(event.Id, EvtDiintChannel005);
    ASSERT_EQ(event.Length, 3);
    EXPECT_EQ(event.Data[2], 12u);

    // The index pulse is heard without its snap, too.
    EXPECT_CALL(m_counters, CtSnapStart(EvtUdIndex0, _, _, _, _)).WillOnce(snap);
    EXPECT_CALL(m_counters, CtSnapStop(EvtUdIndex0));
    EXPECT_EQ(TUdCounterCtrl_SnapStart(m_control, EvtUdIndex0), Success);
    EXPECT_EQ(TUdCounterCtrl_SnapStop(m_control, EvtUdIndex0), Success);
    EXPECT_EQ(TUdCounterCtrl_SnapStop(m_control, EvtUdIndex0), Success);
    m_counters.signal(EvtUdIndex0);
    EXPECT_EQ(m_heardUd.next().Length, 0);

    EXPECT_CALL(m_counters, CtSnapStop(EvtDiintChannel005)); // with the range that it was started for
    EXPECT_EQ(TCntrCtrlBase_setChannelStart(m_control, 1), Success);
}

TEST_F(UdCounterControl, HandsCompareValuesToACounter)
{
    uint32_t table[] = {100, 200};
    EXPECT_EQ(TUdCounterCtrl_CompareSetTable(m_control, 0, 2, table), ErrorFuncNotInited);
    run(0, 1);
    EXPECT_CALL(m_counters, CCmpSetTable(2, 2, table));
    EXPECT_EQ(TUdCounterCtrl_CompareSetTable(m_control, 2, 2, table), Success);
    EXPECT_EQ(TUdCounterCtrl_CompareAppendTable(m_control, 0, -1, table), ErrorParamOutOfRange);
    EXPECT_CALL(m_counters, CCmpAppendInterval(0, 5, 10, UINT32_MAX));
    EXPECT_EQ(TUdCounterCtrl_CompareAppendInterval(m_control, 0, 5, 10, -1), Success);
    EXPECT_EQ(TUdCounterCtrl_CompareSetInterval(m_control, 0, 5, 10, -2), ErrorParamOutOfRange);
}

TEST_F(CounterControl, OffersWhatItsCountersCanDo)
{
    m_control = TDaqCtrlBase_Create(CtrlEventCounter);
    CntrFeaturesImpl* features = TCntrCtrlBase_getFeatures(m_control);
    XCntrIndexer* capabilities = TCntrFeatures_getCapabilities(features);
    EXPECT_EQ(TCounterIndexer_getLength(capabilities), 0);
    EXPECT_EQ(TCounterIndexer_getItem(capabilities, 0), nullptr);

    m_counters.set(CFG_FeatureEcClkSourceOfCounter2, SignalExternalClock, SignalExternalTrigger0);
    m_counters.set(CFG_FeatureAbsBaudrates, Baudrate500KHz);
    ASSERT_EQ(selectFake(m_control, m_device), Success);
    EXPECT_EQ(TCntrFeatures_getChannelCountMax(features), 4);
    EXPECT_EQ(TCounterIndexer_getLength(capabilities), 4);
    XCntrIndexer* sources = TCntrFeatures_getEcClockSources(features);
    XArray* ofCounter2 = TCounterIndexer_getItem(sources, 2);
    ASSERT_NE(ofCounter2, nullptr);
    EXPECT_EQ(*static_cast<SignalDrop*>(TArray_getItem(ofCounter2, 1)), SignalExternalTrigger0);
    TArray_Dispose(ofCounter2);
    EXPECT_EQ(TCounterIndexer_getItem(sources, 1), nullptr);
    EXPECT_EQ(TCounterIndexer_getItem(sources, 8), nullptr);
    XArray* baudrates = TCntrFeatures_getAbsBaudrates(features);
    EXPECT_EQ(TArray_getLength(baudrates), 1);
    TArray_Dispose(baudrates);

    for (int32_t counter = 0; counter < 3; counter++) {
        m_counters.set(PropertyId(CFG_FeatureCapabilitiesOfCounter0 + counter), CapEventCounter);
    }
    ASSERT_EQ(selectFake(m_control, m_device), Success);
    EXPECT_NE(TCntrFeatures_getEcClockSources(features), nullptr);
    EXPECT_EQ(TCntrFeatures_getOsClockSources(features), nullptr);
    EXPECT_EQ(TCntrFeatures_getAbsBaudrates(features), nullptr);
}

TEST_F(CounterControl, SetsUpItsCounters)
{
    m_counters.set(CFG_PoHiPeriodOfCounters, 0.1, 0.2, 0.3, 0.4);
    m_counters.set(CFG_PoLoPeriodOfCounters, 0.5, 0.6, 0.7, 0.8);
    select(CtrlPwModulator);
    EXPECT_EQ(TArray_getLength(TPwModulatorCtrl_getChannels(m_control)), 4);
    auto* channel = static_cast<PoChannelImpl*>(TArray_getItem(TPwModulatorCtrl_getChannels(m_control), 1));
    EXPECT_EQ(TPoChannel_getChannel(channel), 1);
    PulseWidth width;
    TPoChannel_getPulseWidth(channel, &width);
    EXPECT_EQ(width.HiPeriod, 0.2);
    EXPECT_EQ(width.LoPeriod, 0.6);

    EXPECT_EQ(TPoChannel_setPulseWidth(channel, &width), Success);
    ASSERT_EQ(m_counters.writes().size(), 1u); // of the low period, though it is the same
    EXPECT_EQ(m_counters.writes()[0].id, CFG_PoLoPeriodOfCounters);
    m_counters.refuseWrite(CFG_PoHiPeriodOfCounters, ErrorPropValueOutOfRange);
    width = {9, 0.9};
    EXPECT_EQ(TPoChannel_setPulseWidth(channel, &width), ErrorPropValueOutOfRange);
    TPoChannel_getPulseWidth(channel, &width);
    EXPECT_EQ(width.LoPeriod, 0.9);

    EXPECT_EQ(TCntrCtrlBase_getNoiseFilter(m_control), nullptr);
    run(1, 1);
    EXPECT_EQ(TCntrCtrlBase_getNoiseFilter(m_control), nullptr);
    m_counters.set<uint8_t>(CFG_FeatureNoiseFilterOfChannels, 1, 1, 1, 1);
    EXPECT_EQ(TNosFltChannel_getChannel(TCntrCtrlBase_getNoiseFilter(m_control)), 1);
}

} // namespace
