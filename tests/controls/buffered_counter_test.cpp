// Clocked counters, through the C functions, on a scripted module.
#include <gmock/gmock.h>

#include <future>

#include "sim/kernel.h"
#include "tests/support/log.h"
#include "tests/support/mock_modules.h"
#include "tests/support/properties.h"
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

constexpr SignalDrop kClock = SignalOnboardClock0 + 2;
constexpr SignalDrop kOtherClock = SignalOnboardClock0 + 3;
constexpr SignalDrop kSomeSource = SignalOnboardClock0 + 4;

EventStatus status(uint32_t count, uint32_t offset, uint32_t stopped)
{
    EventStatus status = {};
    status.CntrStoped = {count, offset, stopped};
    return status;
}

// Four counters, of which the first takes part.
class BufferedCounterControl : public testing::Test {
protected:
    BufferedCounterControl()
    {
        m_device.modules[{DaqCounter, 0}] = &m_counters;
        m_counters.set(CFG_FeatureChannelNumberMax, 3);
        m_counters.set(CFG_FeatureCapabilitiesOfCounter0, CapBfdEventCounter, CapBfdPwMeter,
                       CapBfdPwModulator, CapBfdUdCounter);
        m_counters.set(CFG_ScanChannelStart, 0);
        m_counters.set(CFG_ScanChannelCount, 1);
        m_counters.set<uint8_t>(CFG_ScanEnabledChannels, 1, 0, 0, 0);
        m_counters.set(CFG_BufferedModeOfCounters, 0, 0, 0, 0);
        m_counters.set(CFG_RecordSectionLengthes, 512, 512, 512, 512);
        m_counters.set(CFG_RecordSectionCounts, 3, 3, 3, 3);
        m_counters.set(CFG_SamplingClockSources, kClock, kClock, kClock, kClock);
        m_counters.set(CFG_FeatureEcSampleClkSourceOfCounter0, kClock, kOtherClock);
        ON_CALL(m_counters, BfdCtPrepare).WillByDefault(DoAll(SetArgReferee<0>(2048), Return(Success)));
        for (EventId event : {EvtCiDataReady0, EvtCiDataReady2, EvtCntrStopped0, EvtCntrStopped2}) {
            m_counters.addEvent(event);
        }
    }
    void TearDown() override { TDaqCtrlBase_Dispose(m_control); }

    void select(ControlKindBit kind)
    {
        m_control = TDaqCtrlBase_Create(kind);
        ASSERT_EQ(selectFake(m_control, m_device), Success);
    }

    sim::Kernel m_kernel;
    FakeDevice m_device;
    NiceMock<MockCounter> m_counters;
    Log<BfdCntrEventArgs> m_heard;
    DaqCtrlBaseImpl* m_control = nullptr;
};

TEST_F(BufferedCounterControl, PreparesTheCountersThatTakePart)
{
    m_counters.set(CFG_FeatureTriggersCount, 2);
    m_counters.set(CFG_TriggerSources, SignalNone, SignalNone, SignalNone, SignalNone);
    m_counters.set(CFG_TriggerSourcesEdge, RisingEdge, RisingEdge, RisingEdge, RisingEdge);
    m_counters.set(CFG_TriggerSourcesLevel, 0., 0., 0., 0.);
    m_counters.set(CFG_TriggerSourcesHysteresisIndex, 0., 0., 0., 0.);
    select(CtrlBfdEventCounter);
    const uint8_t map[] = {1, 0, 1, 0};
    EXPECT_EQ(TBfdEcCtrl_setChannelMap(m_control, 3, map), ErrorBufferTooSmall);
    EXPECT_EQ(TBfdEcCtrl_setChannelMap(m_control, 4, map), Success);
    EXPECT_EQ(TCntrCtrlBase_getChannelCount(m_control), 2);
    EXPECT_EQ(TBfdEcCtrl_setSampleClkSrc(m_control, kSomeSource), ErrorPropValueNotSpted);
    EXPECT_EQ(TBfdEcCtrl_setSampleClkSrc(m_control, kOtherClock), Success);
    RecordImpl* record = TBfdEcCtrl_getRecord(m_control);
    EXPECT_EQ(TRecord_getSectionCount(record), 3);
    EXPECT_EQ(TRecord_setSectionLength(record, 100), Success);
    EXPECT_EQ(TRecord_setCycles(record, 2), WarningPropValueNotSpted);
    TriggerImpl* trigger = TBfdEcCtrl_getTrigger(m_control, 3);
    EXPECT_EQ(TTrigger_setSource(trigger, kSomeSource), Success);
    EXPECT_EQ(TTrigger_setLevel(trigger, 1.5), Success);
    EXPECT_EQ(TTrigger_setAction(trigger, TriggerStarts), ErrorPropNotSpted);
    EXPECT_EQ(TBfdEcCtrl_getTrigger(m_control, 4), nullptr);

    EXPECT_CALL(m_counters, BfdCtPrepare(Eq(0u)));
    EXPECT_EQ(TBfdEcCtrl_Prepare(m_control), Success);
    EXPECT_EQ(TBfdEcCtrl_Prepare(m_control), Success);
    EXPECT_EQ(TBfdEcCtrl_getBufferCapacity(m_control), 2048);
    EXPECT_THAT(readList<int32_t>(m_counters, CFG_BufferedModeOfCounters), ElementsAre(9, 0, 9, 0));
    EXPECT_THAT(readList<int32_t>(m_counters, CFG_RecordSectionLengthes), ElementsAre(100, 512, 100, 512));
    EXPECT_THAT(readList<SignalDrop>(m_counters, CFG_SamplingClockSources),
                ElementsAre(kOtherClock, kClock, kOtherClock, kClock));
    EXPECT_THAT(readList<SignalDrop>(m_counters, CFG_TriggerSources),
                ElementsAre(kSomeSource, SignalNone, kSomeSource, SignalNone));
    EXPECT_THAT(readList<double>(m_counters, CFG_TriggerSourcesLevel), ElementsAre(1.5, 0, 1.5, 0));
}

TEST_F(BufferedCounterControl, RunsUntilAllItsCountersHaveStopped)
{
    m_counters.set<uint8_t>(CFG_ScanEnabledChannels, 1, 0, 1, 0);
    select(CtrlBfdUdCounter);
    EXPECT_CALL(m_counters, BfdCtPrepare).Times(2);
    EXPECT_CALL(m_counters, BfdCtStart).WillOnce(Return(ErrorFuncBusy)).WillRepeatedly([this] {
        m_counters.setStatus(EvtCntrStopped0, status(0, 0, 0));
        m_counters.setStatus(EvtCntrStopped2, status(0, 0, 0));
        return Success;
    });
    EXPECT_EQ(TCntrCtrlBase_setEnabled(m_control, 1), ErrorFuncBusy);
    EXPECT_EQ(TDaqCtrlBase_getState(m_control), Prepared);
    EXPECT_EQ(TCntrCtrlBase_setEnabled(m_control, 1), Success);
    EXPECT_EQ(TCntrCtrlBase_setChannelStart(m_control, 1), ErrorFuncBusy);
    m_counters.setStatus(EvtCntrStopped0, status(0, 0, 1));
    EXPECT_TRUE(TCntrCtrlBase_getRunning(m_control));
    m_counters.setStatus(EvtCntrStopped2, status(0, 0, 1));
    EXPECT_FALSE(TCntrCtrlBase_getRunning(m_control));
    EXPECT_FALSE(TCntrCtrlBase_getEnabled(m_control));

    EXPECT_EQ(TCntrCtrlBase_setEnabled(m_control, 1), Success); // prepares anew
    EXPECT_CALL(m_counters, BfdCtStop);
    EXPECT_EQ(TCntrCtrlBase_setEnabled(m_control, 0), Success);
    EXPECT_EQ(TDaqCtrlBase_getState(m_control), Stopped);
    EXPECT_CALL(m_counters, BfdCtRelease);
    TBfdUdCounterCtrl_Release(m_control);
}

TEST_F(BufferedCounterControl, WaitsForTheDataOfOneCounter)
{
    m_counters.set<uint8_t>(CFG_ScanEnabledChannels, 1, 0, 1, 0);
    select(CtrlBfdPwMeter);
    ASSERT_EQ(TCntrCtrlBase_setEnabled(m_control, 1), Success);
    std::atomic<uint32_t> ready = 2; // pairs in each portion
    std::promise<void> isReading;
    ON_CALL(m_counters, BfdCtGetData)
        .WillByDefault([&](uint32_t counter, uint32_t& count, void* data, auto, auto) {
            EXPECT_EQ(counter, 2u);
            count = std::min(count, ready.exchange(0));
            for (uint32_t i = 0; i < count; i++) {
                static_cast<PulseWidth*>(data)[i] = {double(count), double(i)};
            }
            if (count == 2) {
                isReading.set_value();
            }
            return Success;
        });
    PulseWidth widths[10] = {};
    int32_t returned = 0;
    auto reader = std::async(
        std::launch::async, [&] { return TBfdPwMeterCtrl_GetData(m_control, 2, 10, widths, -1, &returned); });
    isReading.get_future().get();
    ready = 3;
    m_counters.signal(EvtCiDataReady2);
    m_counters.signal(EvtCntrStopped2, status(0, 0, 1));
    EXPECT_EQ(reader.get(), WarningFuncStopped);
    EXPECT_EQ(returned, 5);
    EXPECT_EQ(widths[4].HiPeriod, 3);
    EXPECT_EQ(widths[4].LoPeriod, 2);

    EXPECT_EQ(TBfdPwMeterCtrl_GetData(m_control, 4, 1, widths, 0, &returned), ErrorParamOutOfRange);
    EXPECT_EQ(TBfdPwMeterCtrl_getBufferStatus(m_control, -1, &returned, &returned), ErrorParamOutOfRange);
}

TEST_F(BufferedCounterControl, TellsHandlersWhichCounterHasData)
{
    m_counters.set<uint8_t>(CFG_ScanEnabledChannels, 0, 0, 1, 0);
    select(CtrlBfdEventCounter);
    TDaqCtrlBase_addEventHandler(
        m_control, EvtCiDataReady,
        [](void* sender, void* arguments, void* heard) {
            const auto& event = *static_cast<BfdCntrEventArgs*>(arguments);
            uint32_t counts[40];
            TBfdEcCtrl_GetData(static_cast<DaqCtrlBaseImpl*>(sender), event.Channel, event.Count, counts, 0,
                               nullptr);
            static_cast<Log<BfdCntrEventArgs>*>(heard)->add(event);
        },
        &m_heard);
    ASSERT_EQ(TBfdEcCtrl_Prepare(m_control), Success);
    m_counters.signal(EvtCiDataReady2, status(20, 0, 0)); // before the start: only acknowledged
    while (m_counters.clears().empty()) {
        std::this_thread::yield();
    }
    ASSERT_EQ(TCntrCtrlBase_setEnabled(m_control, 1), Success);
    TDaqCtrlBase_removeEventHandler(m_control, EvtCiDataReady2, nullptr, nullptr); // no event of the control
    const size_t before = m_counters.clears().size();
    m_counters.signal(EvtCiDataReady0, status(30, 0, 0)); // takes no part
    m_counters.signal(EvtCiDataReady2, status(40, 8, 0));
    const BfdCntrEventArgs event = m_heard.next();
    EXPECT_EQ(event.Id, EvtCiDataReady2);
    EXPECT_EQ(event.Channel, 2);
    EXPECT_EQ(event.Offset, 8);
    EXPECT_EQ(event.Count, 40);
    TDaqCtrlBase_Cleanup(m_control);
    auto clears = m_counters.clears();
    clears.erase(clears.begin(), clears.begin() + ptrdiff_t(before));
    EXPECT_THAT(clears, ElementsAre(Pair(EvtCiDataReady2, 40)));
}

TEST_F(BufferedCounterControl, PlaysPulses)
{
    m_counters.set(CFG_FeaturePoSampleClkSourceOfCounter0, kClock);
    m_counters.addEvent(EvtCoDataTransmitted0);
    select(CtrlBfdPwModulator);
    EXPECT_EQ(TBfdPwModulatorCtrl_getIntervalCount(m_control), 512);
    EXPECT_EQ(TBfdPwModulatorCtrl_getSamples(m_control), 1024);
    EXPECT_FALSE(TBfdPwModulatorCtrl_getStreaming(m_control));
    EXPECT_EQ(TBfdPwModulatorCtrl_setIntervalCount(m_control, 10), Success);
    EXPECT_EQ(TBfdPwModulatorCtrl_setSamples(m_control, 30), Success);
    EXPECT_EQ(TBfdPwModulatorCtrl_setStreaming(m_control, 1), Success);

    PulseWidth pulses[25] = {};
    EXPECT_CALL(m_counters, BfdCtPrepare(Eq(30u)));
    EXPECT_CALL(m_counters, BfdCtSetData(0, pulses, Eq(25u)))
        .WillOnce(DoAll(SetArgReferee<2>(20), Return(Success)))
        .WillOnce(Return(WarningCacheOverflow));
    EXPECT_EQ(TBfdPwModulatorCtrl_SetData(m_control, 0, 25, pulses), WarningParamOutOfRange); // prepares
    EXPECT_THAT(m_counters.clears(), ElementsAre(Pair(EvtCoDataTransmitted0, 20)));
    EXPECT_THAT(readList<int32_t>(m_counters, CFG_RecordSectionCounts), ElementsAre(0, 3, 3, 3));
    ASSERT_EQ(TCntrCtrlBase_setEnabled(m_control, 1), Success);
    EXPECT_EQ(TBfdPwModulatorCtrl_setStreaming(m_control, 0), ErrorFuncBusy);
    EXPECT_EQ(TBfdPwModulatorCtrl_SetData(m_control, 0, 25, pulses), WarningCacheOverflow);

    m_counters.setStatus(EvtCntrStopped0, status(1, 0, 0)); // outputs tell it so
    EXPECT_FALSE(TCntrCtrlBase_getRunning(m_control));
}

} // namespace
