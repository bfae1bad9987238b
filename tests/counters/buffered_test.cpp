// Counters that work with rings: on the KX-615 and the RV-862.
#include <future>

#include "kvx_functions.h"
#include "sim/modules/counter_rings.h"
#include "tests/counters/counter_bench.h"
#include "tests/support/handler.h"
#include "tests/support/heard_events.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

struct RingBench : CounterBench {
    explicit RingBench(uint32_t product)
        : CounterBench(product)
    {
        rings.connectSampleClock(1000);
    }

    // All kinds of buffered controls have these operations in common.
    Control select(ControlKindBit kind, int32_t sectionLength, int32_t sectionCount) const
    {
        Control control = CounterBench::select(kind);
        EXPECT_EQ(TRecord_setSectionLength(TBfdEcCtrl_getRecord(control), sectionLength), Success);
        EXPECT_EQ(TRecord_setSectionCount(TBfdEcCtrl_getRecord(control), sectionCount), Success);
        return control;
    }

    sim::CounterRings& rings = *card.module<sim::CounterRings>();
};

// As many as there are, without waiting.
template <class Sample>
std::vector<Sample> takeSamples(const Control& control, int32_t counter)
{
    std::vector<Sample> samples(5000);
    int32_t count = 0;
    EXPECT_FALSE(
        ZelFailed(TBfdEcCtrl_GetData(control, counter, int32_t(samples.size()), samples.data(), 0, &count)));
    samples.resize(size_t(count));
    return samples;
}

class BufferedCounting : public testing::TestWithParam<ProductId> {};
INSTANTIATE_TEST_SUITE_P(, BufferedCounting, testing::ValuesIn(productsWith<sim::CounterRings>()));

TEST_P(BufferedCounting, LosesAndDoublesNothingRoundTheRing)
{
    RingBench bench(GetParam());
    bench.counters.connect(0, {1000});
    bench.counters.connect(1, {3000});
    const Control control = bench.select(CtrlBfdEventCounter, 100, 0);
    control.enable(0, 2);
    EXPECT_EQ(TBfdEcCtrl_getBufferCapacity(control), 4000);
    uint32_t taken[2] = {};
    for (const double seconds : {0.001, 3.5, 0.499, 4.0, 1.234, 4.0, 0.0, 3.999}) { // 4 seconds fill the ring
        bench.pass(seconds);
        for (uint32_t counter : {0, 1}) {
            const Words counts = takeSamples<uint32_t>(control, int32_t(counter));
            ASSERT_EQ(counts.size(), size_t(seconds * 1000 + 0.5));
            for (uint32_t count : counts) {
                ASSERT_EQ(count, ++taken[counter] * (1 + 2 * counter));
            }
        }
    }
    EXPECT_EQ(TCntrCtrlBase_setEnabled(control, false), Success);
    EXPECT_EQ(bench.counters.function(1), CapNone);
}

TEST(BufferedCountingKx615, GivesCountsAlsoWhenAProgramHasSentAnotherMode)
{
    RingBench bench(ProductKX615);
    bench.counters.connect(0, {1000});
    const Control control = bench.select(CtrlBfdUdCounter, 16, 0);
    control.enable(0, 1);
    bench.pass(0.016);
    int32_t modes[4] = {CapBfdPwMeter};
    KvxPropertyWrite(TDaqCtrlBase_getModule(control), CFG_BufferedModeOfCounters, sizeof modes, modes, 0x100);
    EXPECT_EQ(takeSamples<uint32_t>(control, 0).size(), 16u);
}

TEST_P(BufferedCounting, EndsWithItsSectionsAndRunsAgain)
{
    RingBench bench(GetParam());
    bench.counters.connect(1, {2000});
    HeardEvents<BfdCntrEventArgs> ready;
    HeardEvents<BfdCntrEventArgs> stopped;
    const Control control = bench.select(CtrlBfdEventCounter, 2, 2);
    stopped.listen(control, EvtCntrStopped);
    for (int run = 0; run < 2; run++) {
        control.enable(1);
        bench.pass(1);
        const BfdCntrEventArgs end = stopped.next();
        EXPECT_EQ(end.Channel, 1);
        EXPECT_EQ(end.Count, 4);
        EXPECT_FALSE(TCntrCtrlBase_getRunning(control));
        EXPECT_THAT(takeSamples<uint32_t>(control, 1), ElementsAre(2, 4, 6, 8));
    }
    ready.listen(control, EvtCiDataReady);
    control.enable(1);
    bench.pass(0.002);
    EXPECT_EQ(ready.next().Count, 2);
}

TEST_P(BufferedCounting, TellsOfAnOverrun)
{
    RingBench bench(GetParam());
    bench.counters.connect(0, {1000});
    HeardEvents<BfdCntrEventArgs> overruns;
    const Control control = bench.select(CtrlBfdEventCounter, 100, 0);
    overruns.listen(control, EvtCiOverrun);
    control.enable(0);
    bench.pass(0.3);
    takeSamples<uint32_t>(control, 0);
    bench.pass(4.002);
    const BfdCntrEventArgs overrun = overruns.next();
    EXPECT_EQ(overrun.Offset, 300);
    EXPECT_EQ(overrun.Count, 4000);
    EXPECT_THAT(takeSamples<uint32_t>(control, 0), ElementsAre(4301, 4302));
}

TEST_P(BufferedCounting, DoublesNothingAfterAnOverrunThatNobodyHears)
{
    RingBench bench(GetParam());
    bench.counters.connect(0, {1000});
    const Control control = bench.select(CtrlBfdEventCounter, 100, 0);
    control.enable(0);
    bench.pass(4.002);
    EXPECT_THAT(takeSamples<uint32_t>(control, 0), ElementsAre(4001, 4002));
    EXPECT_THAT(takeSamples<uint32_t>(control, 0), IsEmpty());
    for (uint32_t last = 4002; last < 400'000; last += 3999) { // and from then on nothing is lost
        bench.pass(3.999);
        const Words counts = takeSamples<uint32_t>(control, 0);
        ASSERT_EQ(counts.size(), 3999u);
        ASSERT_EQ(counts.back(), last + 3999);
    }
}

TEST_P(BufferedCounting, KeepsWhatComesWhileAHandlerHearsOfAnOverrun)
{
    std::promise<void> passed; // the time after which it hears of the overrun
    std::promise<void> called;
    Handler slow;
    HeardEvents<DeviceEventArgs> next;
    RingBench bench(GetParam());
    bench.counters.connect(0, {1000});
    const Control control = bench.select(CtrlBfdEventCounter, 100, 0);
    slow.react = [&] {
        passed.get_future().wait();
        called.set_value();
        EXPECT_EQ(takeSamples<uint32_t>(control, 0).back(), 7950u);
        bench.pass(0.1);
    };
    slow.listen(control, EvtCiOverrun);
    next.listen(control, EvtPropertyChanged);
    control.enable(0);
    bench.pass(3.9);
    EXPECT_EQ(takeSamples<uint32_t>(control, 0).size(), 3900u);
    bench.pass(4.05);
    passed.set_value();
    called.get_future().get();
    bench.card.signal(EvtPropertyChanged);
    next.next();
    const Words counts = takeSamples<uint32_t>(control, 0);
    ASSERT_EQ(counts.size(), 100u);
    EXPECT_EQ(counts.front(), 7951u);
}

TEST_P(BufferedCounting, IsOfTheCountersThatItsControlHasChosen)
{
    RingBench bench(GetParam());
    const Control first = bench.select(CtrlBfdEventCounter, 100, 0);
    const Control second = bench.select(CtrlBfdEventCounter, 100, 0);
    const SignalDrop clock = TBfdEcCtrl_getSampleClkSrc(first);
    EXPECT_EQ(TCntrCtrlBase_setChannelStart(first, 0), Success);
    EXPECT_EQ(TCntrCtrlBase_setChannelStart(second, 1), Success);
    EXPECT_EQ(TCntrCtrlBase_setChannelCount(first, 2), Success);
    EXPECT_EQ(TCntrCtrlBase_setChannelCount(second, 1), Success);
    EXPECT_EQ(TCntrCtrlBase_setEnabled(first, true), Success);
    EXPECT_EQ(TBfdEcCtrl_getSampleClkSrc(first), clock);
    for (uint32_t counter : {0, 1}) {
        EXPECT_EQ(bench.counters.function(counter), CapBfdEventCounter) << counter;
    }
    EXPECT_EQ(TCntrCtrlBase_setEnabled(first, false), Success);
    const int32_t last = int32_t(bench.counters.count()) - 1;
    EXPECT_EQ(TCntrCtrlBase_setChannelStart(first, last), WarningPropValueOutOfRange); // no room for two
    EXPECT_EQ(TCntrCtrlBase_setEnabled(second, true), Success);
    EXPECT_EQ(bench.counters.function(0), CapNone);
    EXPECT_EQ(bench.counters.function(1), CapBfdEventCounter);
}

// Each keeps to its own kind of samples, whoever prepares first.
TEST(BufferedCounters, CanBeStartedByTwoThreads)
{
    const RingBench bench(ProductKX615);
    const auto work = [&](ControlKindBit kind, CounterCapability mode) {
        const Control control = bench.select(kind, 100, 0);
        EXPECT_EQ(TCntrCtrlBase_setChannelStart(control, 0), Success);
        for (int run = 0; run < 300; run++) {
            if (TCntrCtrlBase_setEnabled(control, true) == Success) {
                EXPECT_EQ(bench.counters.function(0), mode);
                TCntrCtrlBase_setEnabled(control, false);
            }
        }
    };
    const auto other = std::async(std::launch::async, work, CtrlBfdPwMeter, CapBfdPwMeter);
    work(CtrlBfdUdCounter, CapBfdUdCounter);
}

TEST_P(BufferedCounting, IsNotTakenOverByAControlOfAnotherCounter)
{
    RingBench bench(GetParam());
    bench.counters.connect(0, {1000});
    const Control first = bench.select(CtrlBfdEventCounter, 100, 0);
    const Control second = bench.select(CtrlBfdEventCounter, 100, 0);
    first.enable(0);
    EXPECT_EQ(TCntrCtrlBase_setChannelStart(second, 1), Success);
    EXPECT_EQ(TCntrCtrlBase_setEnabled(second, true), ErrorFuncBusy);
    bench.pass(0.002);
    EXPECT_THAT(takeSamples<uint32_t>(first, 0), ElementsAre(1, 2));
    EXPECT_EQ(TCntrCtrlBase_setEnabled(first, false), Success);
    EXPECT_EQ(bench.counters.function(0), CapNone);
    EXPECT_EQ(TCntrCtrlBase_setEnabled(second, true), Success);
    EXPECT_EQ(bench.counters.function(1), CapBfdEventCounter);
}

TEST_P(BufferedCounting, OfNoCounterDoesNotStartTheLastOneAgain)
{
    RingBench bench(GetParam());
    const Control control = bench.select(CtrlBfdEventCounter, 100, 0);
    control.enable(0);
    TCntrCtrlBase_setEnabled(control, false);
    uint8_t none[4] = {};
    EXPECT_EQ(TBfdEcCtrl_setChannelMap(control, 4, none), Success);
    EXPECT_EQ(TCntrCtrlBase_setEnabled(control, true), ErrorFuncNotInited);
    EXPECT_EQ(bench.counters.function(0), CapNone);
}

TEST_P(BufferedCounting, GoesOnWhenItCannotBeStopped)
{
    RingBench bench(GetParam());
    const Control control = bench.select(CtrlBfdEventCounter, 100, 0);
    control.enable(0);
    bench.card.refuse(IOCTL_FCT_EXEC);
    for (int attempt = 0; attempt < 2; attempt++) {
        EXPECT_EQ(TCntrCtrlBase_setEnabled(control, false), ErrorDeviceIoTimeOut);
        EXPECT_TRUE(TCntrCtrlBase_getRunning(control));
    }
}

// As another process or a fused device does.
TEST_P(BufferedCounting, GoesOnWhenAnotherObjectOfTheDeviceCloses)
{
    RingBench bench(GetParam());
    bench.counters.connect(0, {1000});
    const Control control = bench.select(CtrlBfdEventCounter, 100, 0);
    control.enable(0);
    OpenDevice(bench.card, ModeWrite);
    bench.pass(0.002);
    EXPECT_THAT(takeSamples<uint32_t>(control, 0), ElementsAre(1, 2));
}

TEST_P(BufferedCounting, EndsAWaitForTheRunThatDoesNotCome)
{
    RingBench bench(GetParam());
    const Control control = bench.select(CtrlBfdEventCounter, 100, 0);
    ASSERT_EQ(TBfdEcCtrl_Prepare(control), Success);
    uint32_t counts[2] = {};
    auto reader =
        std::async(std::launch::async, TBfdEcCtrl_GetData, control.get(), 0, 2, counts, -1, nullptr);
    while (reader.wait_for(std::chrono::milliseconds(1)) != std::future_status::ready) {
        EXPECT_EQ(TCntrCtrlBase_setEnabled(control, false), Success);
    }
    EXPECT_EQ(reader.get(), WarningFuncStopped);
}

TEST_P(BufferedCounting, GivesBackTheRingsOfBeforeAFailedPreparation)
{
    constexpr uint32_t kStopAndFree = 1;
    RingBench bench(GetParam());
    const Control control = bench.select(CtrlBfdEventCounter, 100, 0);
    control.enable(0);
    EXPECT_EQ(TCntrCtrlBase_setEnabled(control, false), Success);
    TRecord_setSectionLength(TBfdEcCtrl_getRecord(control), -1);
    EXPECT_EQ(TBfdEcCtrl_Prepare(control), ErrorMemoryNotEnough);
    TBfdEcCtrl_Release(control);
    EXPECT_THAT(bench.sent(IOCTL_FCT_EXEC), ElementsAre(1, kStopAndFree));
}

TEST(CounterRings, OfTheRv862RunAgainAfterUnplugging)
{
    RingBench bench(ProductRV862);
    bench.counters.connect(0, {1000});
    HeardEvents<DeviceEventArgs> heard;
    const Control control = bench.select(CtrlBfdEventCounter, 100, 0);
    heard.listen(control, EvtDeviceRemoved);
    heard.listen(control, EvtDeviceReconnected);
    control.enable(0);
    bench.card.unplug();
    heard.next();
    EXPECT_FALSE(TCntrCtrlBase_getRunning(control));
    bench.card.replug();
    heard.next();
    EXPECT_EQ(TCntrCtrlBase_setEnabled(control, true), Success);
    bench.pass(0.002);
    EXPECT_THAT(takeSamples<uint32_t>(control, 0), ElementsAre(1, 2));
}

TEST_P(BufferedCounting, KeepsItsRange)
{
    OpenCounters open(GetParam());
    const uint32_t count = open.counters.count();
    const auto enabled = [&] { return readList<uint8_t>(open.module, CFG_ScanEnabledChannels); };
    std::vector<uint8_t> lastAlone(count);
    lastAlone.back() = 1;
    EXPECT_EQ(writeProperty(open.module, CFG_ScanChannelCount, count), Success);
    EXPECT_EQ(writeProperty(open.module, CFG_ScanChannelStart, count - 1), Success);
    EXPECT_EQ(readProperty<uint32_t>(open.module, CFG_ScanChannelCount), 1u);
    EXPECT_EQ(enabled(), lastAlone);
    EXPECT_EQ(writeProperty(open.module, CFG_ScanChannelCount, 2), WarningPropValueOutOfRange);
    EXPECT_EQ(writeProperty(open.module, CFG_ScanChannelStart, count), WarningPropValueOutOfRange);
    EXPECT_THAT(open.sent(IOCTL_FCT_SET_PARAM), IsEmpty());
    EXPECT_EQ(open.write(CFG_ScanEnabledChannels, lastAlone, UpdHW), Success);
    const Words parameters = open.sent(IOCTL_FCT_SET_PARAM);
    EXPECT_THAT(Words(parameters.begin(), parameters.begin() + 3),
                ElementsAre(count - 1, 1, 1u << (count - 1)));

    Words sources(count, 5);
    EXPECT_EQ(open.write(CFG_SamplingClockSources, sources), ErrorPropValueNotSpted);
    sources.back() = SignalExternalClock;
    EXPECT_EQ(open.write(CFG_SamplingClockSources, sources), Success);
    EXPECT_EQ(open.write(CFG_BufferedModeOfCounters, Words{9, 8, 9, 9}), ErrorPropValueNotSpted);
}

TEST_P(BufferedCounting, RefusesWhatItCannotDo)
{
    OpenCounters open(GetParam());
    DaqCtModule& module = open.module;
    uint32_t count = 1;
    uint32_t value = 0;
    EventStatus status = {.Size = sizeof status, .Words = {5}};
    EXPECT_EQ(module.EventClearFlag(EvtCiDataReady, status), Success); // without a ring
    EXPECT_EQ(module.BfdCtStart(), ErrorFuncNotInited);
    EXPECT_EQ(module.BfdCtGetData(open.counters.count(), count, &value, nullptr, nullptr),
              ErrorParamOutOfRange);
    open.write(CFG_BufferedModeOfCounters, Words(4, CapBfdEventCounter));
    module.EcStart(0, 1);
    EXPECT_EQ(module.BfdCtPrepare(count), ErrorFuncBusy);
    module.CtReset(0, 1);
    EXPECT_EQ(module.BfdCtPrepare(count), Success);
    EXPECT_EQ(module.BfdCtGetData(0, count, nullptr, nullptr, nullptr), ErrorBufferIsNull);
    EXPECT_EQ(module.BfdCtStart(), Success);
    EXPECT_EQ(module.BfdCtStart(), ErrorFuncBusy);

    const OpenDevice reader(open.card, ModeRead);
    DaqCtModule& read = *reader.module<DaqCtModule>();
    EXPECT_EQ(readList<uint32_t>(read, CFG_BufferedModeOfCounters).at(0), CapBfdEventCounter);
    for (ErrorCode result :
         {read.BfdCtPrepare(count), read.BfdCtStart(), read.BfdCtStop(), read.BfdCtRelease()}) {
        EXPECT_EQ(result, ErrorPrivilegeNotHeld);
    }
    EXPECT_EQ(open.device->Reset(0), Success);
    EXPECT_EQ(open.counters.function(0), CapNone);
}

TEST(CounterRings, GetTheirSizes)
{
    const struct {
        uint32_t product;
        uint32_t mode;
        uint32_t wanted;
        uint32_t sectionLength;
        uint32_t sectionCount;
        ErrorCode answer;
        uint32_t told;
        uint32_t sectionAfter;
        uint32_t words; // 0: nothing is sent
    } cases[] = {
        // clang-format off
        {ProductKX615, 9,  0,  0,          0,   Success,              4096, 1024, 4096},
        {ProductKX615, 12, 0,  3000,       0,   Success,              6000, 3000, 6000},
        {ProductKX615, 10, 0,  1024,       0,   Success,              4096, 1024, 4096},
        {ProductKX615, 10, 7,  0,          3,   Success,              7,    1024, 14},
        {ProductKX615, 11, 10, 64,         0,   Success,              10,   5,    20},
        {ProductKX615, 11, 0,  64,         0,   Success,              0,    64,   0},
        {ProductKX615, 0,  10, 0,          0,   Success,              0,    0,    0},
        {ProductKX615, 10, 0,  0x80000000, 0,   ErrorMemoryNotEnough, 0,    0x80000000, 0},
        {ProductKX615, 9,  0,  0x1900001,  1,   ErrorMemoryNotEnough, 0,    0x1900001, 0},
        {ProductRV862, 9,  0,  0,          0,   Success,              4032, 126,  4032},
        {ProductRV862, 9,  0,  0,          5,   Success,              630,  126,  630},
        {ProductRV862, 0,  10, 0,          0,   Success,              10,   126,  10},
        {ProductRV862, 9,  0,  0x10000,    0x4000, ErrorMemoryNotEnough, 0, 0x10000, 0},
        // clang-format on
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(&each - cases);
        OpenCounters open(each.product);
        open.write(CFG_BufferedModeOfCounters, Words(4, each.mode));
        open.write(CFG_RecordSectionLengthes, Words(4, each.sectionLength));
        open.write(CFG_RecordSectionCounts, Words(4, each.sectionCount));
        uint32_t count = each.wanted;
        EXPECT_EQ(open.module.BfdCtPrepare(count), each.answer);
        EXPECT_EQ(count, each.told);
        EXPECT_EQ(readList<uint32_t>(open.module, CFG_RecordSectionLengthes).at(0), each.sectionAfter);
        const Words parameters = open.sent(IOCTL_FCT_SET_PARAM);
        EXPECT_EQ(parameters.empty() ? 0 : parameters.at(each.product == ProductKX615 ? 15 : 11), each.words);
    }
}

TEST(CounterRings, HoldPulseWidths)
{
    RingBench bench(ProductKX615);
    const Control control = bench.select(CtrlBfdPwMeter, 1024, 0);
    control.enable(3);
    for (const double duty : {0.25, 0.5, 0.75}) {
        bench.counters.connect(3, {10'000, duty});
        bench.pass(1.5);
        const std::vector<PulseWidth> widths = takeSamples<PulseWidth>(control, 3);
        ASSERT_EQ(widths.size(), 1500u);
        for (const PulseWidth& width : widths) {
            ASSERT_NEAR(width.HiPeriod, duty * 1e-4, 1e-12);
            ASSERT_NEAR(width.LoPeriod, (1 - duty) * 1e-4, 1e-12);
        }
    }
}

// The pulse widths would not even fit into the room for as many counts.
TEST(CounterRings, OfAnEarlierControlAreNotHandedOut)
{
    RingBench bench(ProductKX615);
    const Control meter = bench.select(CtrlBfdPwMeter, 2, 1);
    meter.enable(0);
    bench.pass(1);
    const Control control = bench.select(CtrlBfdEventCounter, 100, 0);
    control.enable(1);
    uint32_t counts[2] = {};
    int32_t count = -1;
    EXPECT_EQ(TBfdEcCtrl_GetData(control, 0, 2, counts, 0, &count), ErrorFuncNotInited);
    EXPECT_EQ(count, 0);
}

TEST(CounterRings, HoldPositions)
{
    RingBench bench(ProductKX615);
    bench.counters.connect(2, {1000});
    const Control control = bench.select(CtrlBfdUdCounter, 3, 1);
    TUdChannel_setCountingType(control.channel<UdChannelImpl>(2), AbPhaseX2);
    TUdChannel_setInitialValue(control.channel<UdChannelImpl>(2), -4);
    control.enable(2);
    bench.pass(1);
    EXPECT_THAT(takeSamples<int32_t>(control, 2), ElementsAre(-2, 0, 2));
}

// ---------------------------------------------------------------------------------------------
// Output

struct BufferedPulses : testing::Test, RingBench {
    static constexpr int32_t kCounter = 1;

    BufferedPulses()
        : RingBench(ProductKX615)
    {
        TCntrCtrlBase_setChannelStart(control, kCounter);
        TBfdPwModulatorCtrl_setSamples(control, 10);
        TBfdPwModulatorCtrl_setIntervalCount(control, 5);
    }

    // Each takes a millisecond, and is high for as many microseconds as its number says.
    ErrorCode write(int first, int count)
    {
        std::vector<PulseWidth> pulses;
        for (int number = first; number < first + count; number++) {
            pulses.push_back({number * 1e-6, (1000 - number) * 1e-6});
        }
        return TBfdPwModulatorCtrl_SetData(control, kCounter, count, pulses.data());
    }

    int32_t room() const
    {
        int32_t count = -1;
        int32_t offset = -1;
        TBfdPwModulatorCtrl_getBufferStatus(control, kCounter, &count, &offset);
        return count;
    }

    void expectPlayed(int first, int count)
    {
        const std::vector<PulseWidth> played = rings.takePlayed(kCounter);
        ASSERT_EQ(played.size(), size_t(count));
        for (const PulseWidth& pulse : played) {
            EXPECT_NEAR(pulse.HiPeriod, first++ * 1e-6, 1e-12);
        }
    }

    HeardEvents<BfdCntrEventArgs> heard;
    Handler refill;
    const Control control = CounterBench::select(CtrlBfdPwModulator);
};

TEST_F(BufferedPulses, ArePlayedOnce)
{
    heard.listen(control, EvtCntrStopped);
    EXPECT_EQ(write(1, 10), Success);
    EXPECT_EQ(TCntrCtrlBase_setEnabled(control, true), Success);
    pass(1);
    EXPECT_EQ(heard.next().Channel, kCounter);
    EXPECT_FALSE(TCntrCtrlBase_getRunning(control));
    expectPlayed(1, 10);
}

TEST_F(BufferedPulses, StreamWithoutLossOrRepetition)
{
    TBfdPwModulatorCtrl_setStreaming(control, true);
    EXPECT_EQ(write(1, 10), Success);
    EXPECT_EQ(room(), 0);
    EXPECT_EQ(write(900, 3), WarningParamOutOfRange); // must not take the place of what is still to be played
    EXPECT_EQ(TCntrCtrlBase_setEnabled(control, true), Success);
    int played = 0;
    for (const int count : {3, 7, 9, 4, 10, 1, 6, 10}) {
        pass(count * 1e-3);
        expectPlayed(played + 1, count);
        ASSERT_EQ(room(), count);
        EXPECT_EQ(write(played + 11, count), Success);
        played += count;
    }
    heard.listen(control, EvtCoUnderrun);
    pass(0.011); // one pulse too many: the handler might look before a second one
    EXPECT_EQ(heard.next().Count, 1);
}

TEST_F(BufferedPulses, TellOfAnUnderrunAlsoAfterAHandlerHasRefilledThem)
{
    refill.react = [&, isFirst = true]() mutable {
        if (std::exchange(isFirst, false)) {
            EXPECT_EQ(write(11, 4), Success);
            pass(0.005);
        }
    };
    heard.listen(control, EvtCoUnderrun);
    refill.listen(control, EvtCoUnderrun);
    TBfdPwModulatorCtrl_setStreaming(control, true);
    EXPECT_EQ(write(1, 10), Success);
    EXPECT_EQ(TCntrCtrlBase_setEnabled(control, true), Success);
    pass(0.011);
    for (int underrun = 0; underrun < 2; underrun++) {
        EXPECT_GT(heard.next().Count, 0) << underrun;
    }
}

// As programs do that work with the module.
TEST_F(BufferedPulses, TellAnUnderrunOnceThoughItIsAcknowledgedWithoutItsCount)
{
    constexpr auto kUnderrun = EventId(EvtCoUnderrun + kCounter);
    void* const module = TDaqCtrlBase_getModule(control);
    TBfdPwModulatorCtrl_setStreaming(control, true);
    EXPECT_EQ(write(1, 10), Success);
    EXPECT_EQ(TCntrCtrlBase_setEnabled(control, true), Success);
    pass(0.004);
    EXPECT_EQ(write(11, 4), Success);
    pass(0.012);
    for (const uint32_t expected : {2, 0}) {
        uint32_t missed = 0;
        KvxEventGetLastStatus(module, kUnderrun, &missed, nullptr);
        EXPECT_EQ(missed, expected);
        KvxEventClearFlag(module, kUnderrun, 0, 0);
    }
}

TEST_F(BufferedPulses, HaveTheirRoomThoughAHandlerWaitsForUnderruns)
{
    heard.listen(control, EvtCoUnderrun);
    TBfdPwModulatorCtrl_setStreaming(control, true);
    EXPECT_EQ(write(1, 4), Success);
    EXPECT_EQ(TCntrCtrlBase_setEnabled(control, true), Success);
    pass(0.004);
    ASSERT_EQ(room(), 10);
    EXPECT_EQ(write(5, 10), Success);
    pass(0.01);
    expectPlayed(1, 14);
}

TEST_F(BufferedPulses, OfAnEndedRunDoNotGetIntoTheNext)
{
    std::promise<void> called;
    std::promise<void> ended;
    std::promise<ErrorCode> answer;
    refill.react = [&, isFirst = true]() mutable {
        if (std::exchange(isFirst, false)) {
            called.set_value();
            ended.get_future().get();
            answer.set_value(write(500, 5));
        }
    };
    refill.listen(control, EvtCoDataTransmitted);
    heard.listen(control, EvtCntrStopped);
    TBfdPwModulatorCtrl_setStreaming(control, true);
    EXPECT_EQ(write(1, 10), Success);
    EXPECT_EQ(TCntrCtrlBase_setEnabled(control, true), Success);
    pass(0.005);
    called.get_future().get();
    EXPECT_EQ(TCntrCtrlBase_setEnabled(control, false), Success);
    expectPlayed(1, 5);
    EXPECT_EQ(write(101, 10), Success);
    ended.set_value();
    EXPECT_EQ(answer.get_future().get(), WarningFuncStopped);
    EXPECT_EQ(heard.next().Channel, kCounter);
    EXPECT_EQ(TCntrCtrlBase_setEnabled(control, true), Success);
    pass(0.01);
    expectPlayed(101, 10);
}

TEST_F(BufferedPulses, CanBeWrittenOnceTheirNumberIsSet)
{
    TBfdPwModulatorCtrl_setSamples(control, 0);
    EXPECT_EQ(write(1, 10), ErrorFuncNotInited);
    TBfdPwModulatorCtrl_setSamples(control, 10);
    EXPECT_EQ(write(1, 10), Success);
}

TEST_F(BufferedPulses, AreRefusedForACounterThatTakesPartNoLonger)
{
    EXPECT_EQ(write(1, 5), Success);
    TCntrCtrlBase_setChannelStart(control, kCounter + 1);
    EXPECT_EQ(write(6, 5), ErrorFuncNotInited);
}

TEST_F(BufferedPulses, ThatNobodyHasWrittenAreSlow)
{
    heard.listen(control, EvtCoUnderrun);
    EXPECT_EQ(TCntrCtrlBase_setEnabled(control, true), Success);
    pass(200);
    const std::vector<PulseWidth> played = rings.takePlayed(kCounter);
    ASSERT_EQ(played.size(), 1u);
    EXPECT_DOUBLE_EQ(played[0].LoPeriod, 100);
}

} // namespace
