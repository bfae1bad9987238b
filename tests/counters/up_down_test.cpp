// The KX-615 follows encoders.
#include "sim/modules/counter_encoders.h"
#include "sim/modules/digital_lines.h"
#include "tests/counters/counter_bench.h"
#include "tests/support/heard_events.h"

using testing::ElementsAre;

namespace {

struct UpDownCounters : testing::Test, CounterBench {
    UpDownCounters()
        : CounterBench(ProductKX615)
    {
    }

    std::vector<int32_t> positions() const
    {
        uint32_t values[2] = {};
        EXPECT_EQ(TUdCounterCtrl_Read(control, 2, values), Success);
        return {int32_t(values[0]), int32_t(values[1])};
    }

    uint32_t happened(EventId event) const
    {
        EventStatus status = {};
        control.module().EventGetStatus(event, status);
        return status.General.lParam;
    }

    sim::EncoderCounters& encoders = *card.module<sim::EncoderCounters>();
    HeardEvents<UdCntrEventArgs> heard;
    const Control control = select(CtrlUdCounter);
};

TEST_F(UpDownCounters, CountBothWaysFromTheirInitialValues)
{
    EXPECT_EQ(TUdChannel_setCountingType(control.channel<UdChannelImpl>(3), AbPhaseX4), Success);
    EXPECT_EQ(TUdChannel_setInitialValue(control.channel<UdChannelImpl>(2), 100), Success);
    EXPECT_EQ(TUdChannel_setResetTimesByIndex(control.channel<UdChannelImpl>(3), 1), Success);
    control.enable(2, 2);
    encoders.turn(2, 7);
    encoders.turn(3, -5);
    EXPECT_THAT(positions(), ElementsAre(107, -20));
    for (const int32_t expected : {4, 8}) {
        encoders.passIndex(3);
        encoders.turn(3, 1);
        EXPECT_THAT(positions(), ElementsAre(107, expected));
    }
    EXPECT_EQ(TUdCounterCtrl_ValueReset(control), Success);
    encoders.turn(2, -1);
    EXPECT_THAT(positions(), ElementsAre(99, 0));
}

TEST_F(UpDownCounters, TakeSnapshots)
{
    control.enable(0, 4);
    heard.listen(control, EvtUdIndex0);
    ASSERT_EQ(TUdCounterCtrl_SnapStart(control, EvtUdIndex2), Success);
    ASSERT_EQ(TUdCounterCtrl_SnapStart(control, EvtDiPmintPort000), Success);
    encoders.turn(1, 11);
    encoders.passIndex(2);
    encoders.turn(3, 33);
    UdCntrEventArgs snapshot = heard.next();
    EXPECT_EQ(snapshot.Id, EvtUdIndex2);
    EXPECT_THAT(Words(snapshot.Data, snapshot.Data + snapshot.Length), ElementsAre(0, 11, 0, 0));
    const OpenDevice device(card);
    DaqDioModule& lines = *device.module<DaqDioModule>();
    EXPECT_EQ(writeProperty(lines, CFG_DiPmintValueOfPorts, uint8_t(1)), Success);
    EXPECT_EQ(writeProperty(lines, CFG_DiPmintEnabledChannels, std::array<uint8_t, 8>{1}), Success);
    card.module<sim::DigitalLines>()->connect(0, uint8_t(1));
    snapshot = heard.next();
    EXPECT_EQ(snapshot.Id, EvtDiPmintPort000);
    EXPECT_THAT(Words(snapshot.Data, snapshot.Data + snapshot.Length), ElementsAre(0, 11, 0, 33));
    EXPECT_EQ(TUdCounterCtrl_SnapStop(control, EvtUdIndex2), Success);
    EXPECT_THAT(sent(IOCTL_CT_EXEC_SNAP), ElementsAre(1, 408, 0, 0));

    EXPECT_EQ(control.module().CtSnapStart(EvtUdIndex1, 6, ~0u, nullptr, nullptr), WarningParamOutOfRange);
    EXPECT_THAT(sent(IOCTL_CT_EXEC_SNAP), ElementsAre(0, 407, 2, 2));
    EXPECT_EQ(control.module().CtSnapStart(EvtCntTimer0, 0, 1, nullptr, nullptr), ErrorEventNotSpted);
}

// Whatever a second control does that takes the same snapshots.
TEST_F(UpDownCounters, KeepTheirSnapshotsWhenAnotherControlStops)
{
    control.enable(0);
    heard.listen(control, EvtUdIndex0);
    ASSERT_EQ(TUdCounterCtrl_SnapStart(control, EvtUdIndex2), Success);
    const std::function<void(Control&)> endings[] = {
        [](Control& other) { TUdCounterCtrl_SnapStop(other, EvtUdIndex2); },
        [](Control& other) { TCntrCtrlBase_setChannelStart(other, 3); },
        [](Control& other) { TDaqCtrlBase_Cleanup(other); },
        [](Control& other) { other.reset(); },
    };
    int32_t position = 0;
    for (const auto& end : endings) {
        Control other = select(CtrlUdCounter);
        other.enable(1);
        ASSERT_EQ(TUdCounterCtrl_SnapStart(other, EvtUdIndex2), Success);
        end(other);
        encoders.turn(0, 10);
        position += 10;
        encoders.passIndex(2);
        const UdCntrEventArgs snapshot = heard.next();
        EXPECT_THAT(Words(snapshot.Data, snapshot.Data + snapshot.Length), ElementsAre(position, 0, 0, 0));
    }
    EXPECT_EQ(TUdCounterCtrl_SnapStop(control, EvtUdIndex2), Success);
    EXPECT_THAT(sent(IOCTL_CT_EXEC_SNAP), ElementsAre(1, EvtUdIndex2, 0, 0));
}

TEST_F(UpDownCounters, DoNotTellOfTheTimeBetweenStopAndStart)
{
    control.enable(0);
    heard.listen(control, EvtUdIndex0);
    for (int times = 0; times < 20; times++) {
        ASSERT_EQ(TUdCounterCtrl_SnapStart(control, EvtDiPmintPort000), Success);
        encoders.passIndex(0);
        ASSERT_EQ(heard.next().Id, EvtUdIndex0);
        ASSERT_EQ(TUdCounterCtrl_SnapStop(control, EvtDiPmintPort000), Success);
        card.module<sim::DigitalLines>()->onEvent(EvtDiPmintPort000);
    }
}

TEST_F(UpDownCounters, AreLeftAloneByAProgramThatOnlyReads)
{
    control.enable(0, 2);
    encoders.turn(0, 42);
    const DeviceInformation device = {card.number, ModeRead, 0, L""};
    const Control reader(TDaqCtrlBase_Create(CtrlUdCounter));
    ASSERT_EQ(TDaqCtrlBase_setSelectedDevice(reader, &device), Success);
    ASSERT_EQ(TCntrCtrlBase_setChannelStart(reader, 0), Success);
    uint32_t table[] = {50};
    EXPECT_EQ(TUdCounterCtrl_ValueReset(reader), ErrorPrivilegeNotHeld);
    EXPECT_EQ(TUdCounterCtrl_CompareClear(reader, 0), ErrorPrivilegeNotHeld);
    EXPECT_EQ(TUdCounterCtrl_CompareSetTable(reader, 0, 1, table), ErrorPrivilegeNotHeld);
    EXPECT_EQ(positions().front(), 42);
}

TEST_F(UpDownCounters, MatchTablesAndIntervals)
{
    control.enable(1);
    uint32_t table[] = {5, 9};
    EXPECT_EQ(TUdCounterCtrl_CompareSetInterval(control, 1, 1, 1, -1), Success); // the table replaces it
    EXPECT_EQ(TUdCounterCtrl_CompareSetTable(control, 1, 1, table), Success);
    EXPECT_EQ(TUdCounterCtrl_CompareAppendTable(control, 1, 1, table + 1), Success);
    EXPECT_EQ(TUdCounterCtrl_CompareAppendInterval(control, 1, 20, 10, 3), Success);
    encoders.turn(1, 39);
    EXPECT_EQ(happened(EvtCntPatternMatch1), 4u);
    EXPECT_EQ(happened(EvtCntCompareTableEnd1), 0u);
    encoders.turn(1, 1);
    EXPECT_EQ(happened(EvtCntCompareTableEnd1), 1u);

    TUdCounterCtrl_CompareSetInterval(control, 1, 41, 1, -1);
    EXPECT_EQ(TUdCounterCtrl_CompareClear(control, 1), Success);
    encoders.turn(1, 10);
    EXPECT_EQ(happened(EvtCntPatternMatch1), 5u);

    heard.listen(control, EvtUdIndex0);
    TUdCounterCtrl_CompareSetInterval(control, 1, 60, 10, 2);
    encoders.turn(1, 65); // the first handler has started the counter anew
    EXPECT_EQ(heard.next().Id, EvtCntPatternMatch1);
}

TEST_F(UpDownCounters, RefuseWrongTables)
{
    DaqCtModule& module = control.module();
    uint32_t value = 0;
    EXPECT_EQ(module.CCmpSetTable(4, 1, &value), ErrorParamOutOfRange);
    EXPECT_EQ(module.CCmpClear(4), ErrorParamOutOfRange);
    EXPECT_EQ(module.CCmpAppendTable(0, 1, nullptr), ErrorBufferIsNull);
    EXPECT_EQ(module.CCmpSetTable(0, ~0u, &value), ErrorMemoryNotEnough);
    EXPECT_THAT(sent(IOCTL_CT_CCMP_CFG), testing::IsEmpty());
    EXPECT_EQ(module.CCmpSetTable(0, 0, nullptr), Success);
}

} // namespace
