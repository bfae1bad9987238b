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
