// Every function of every counter of every product, as a program uses it.
#include "tests/counters/counter_bench.h"
#include "tests/support/heard_events.h"

using testing::DoubleNear;
using testing::ElementsAre;

namespace {

void forEachCounter(CounterCapability function,
                    const std::function<void(CounterBench&, uint32_t counter)>& check)
{
    bool isOffered = false;
    for (uint32_t product : productsWith<sim::Counters>()) {
        CounterBench bench(product);
        for (uint32_t counter = 0; counter < bench.counters.count(); counter++) {
            if (offers(bench.card, counter, function)) {
                SCOPED_TRACE(bench.card.product.name + (", counter " + std::to_string(counter)));
                check(bench, counter);
                isOffered = true;
            }
        }
    }
    EXPECT_TRUE(isOffered);
}

bool hasEvent(const Control& control, EventId ofCounter0, uint32_t counter)
{
    HANDLE handle = nullptr;
    return control.module().EventGetHandle(EventId(ofCounter0 + counter), handle) == Success;
}

uint32_t flagOf(const Control& control, EventId ofCounter0, uint32_t counter)
{
    EventStatus status = {};
    EXPECT_EQ(control.module().EventGetStatus(EventId(ofCounter0 + counter), status), Success);
    return status.General.lParam;
}

uint32_t countOf(const Control& control)
{
    uint32_t count = 0;
    EXPECT_EQ(TEventCounterCtrl_Read(control, 1, &count), Success);
    return count;
}

double frequencyOf(const Control& control)
{
    double frequency = -1;
    EXPECT_EQ(TFreqMeterCtrl_Read(control, 1, &frequency), Success);
    return frequency;
}

TEST(Counters, CountEvents)
{
    forEachCounter(CapEventCounter, [](CounterBench& bench, uint32_t counter) {
        bench.counters.connect(counter, {1000.0 * (counter + 1)});
        const Control control = bench.select(CtrlEventCounter);
        control.enable(counter);
        EXPECT_EQ(countOf(control), 0u);
        bench.pass(0.25);
        EXPECT_EQ(countOf(control), 250 * (counter + 1));
        if (!feature<int32_t>(bench.card, CFG_FeatureEcGateControlOfCounters).empty()) {
            EXPECT_EQ(TEcChannel_setGated(control.channel<EcChannelImpl>(counter), true), Success);
            bench.counters.setGate(counter, false);
            bench.pass(0.25);
            EXPECT_EQ(countOf(control), 250 * (counter + 1));
            EXPECT_EQ(TEcChannel_setGatePolarity(control.channel<EcChannelImpl>(counter), PolarityInverted),
                      Success);
            bench.pass(0.25);
            EXPECT_EQ(countOf(control), 500 * (counter + 1));
        }
    });
}

TEST(Counters, MeasureFrequenciesByEachMethod)
{
    forEachCounter(CapFreqMeter, [](CounterBench& bench, uint32_t counter) {
        const Control control = bench.select(CtrlFreqMeter);
        for (const auto method : feature<FreqMeasureMethod>(bench.card, CFG_FeatureFmMethods)) {
            SCOPED_TRACE(method);
            EXPECT_EQ(TFmChannel_setFmMethod(control.channel<FmChannelImpl>(counter), method), Success);
            control.enable(counter);
            for (const double frequency : {0.0, 1600.0, 160'000.0, 0.0}) {
                bench.counters.connect(counter, {frequency, 0.4});
                bench.pass(1);
                EXPECT_NEAR(frequencyOf(control), frequency, frequency * 1e-6);
            }
            TCntrCtrlBase_setEnabled(control, false);
        }
    });
}

TEST(Counters, MeasurePulseWidths)
{
    forEachCounter(CapPwMeter, [](CounterBench& bench, uint32_t counter) {
        const Control control = bench.select(CtrlPwMeter);
        control.enable(counter);
        PulseWidth width = {9, 9};
        EXPECT_EQ(TPwMeterCtrl_Read(control, 1, &width), Success);
        EXPECT_EQ(width.HiPeriod + width.LoPeriod, 0);
        bench.counters.connect(counter, {500, 0.25});
        bench.pass(0.1);
        EXPECT_EQ(TPwMeterCtrl_Read(control, 1, &width), Success);
        EXPECT_NEAR(width.HiPeriod, 0.5e-3, 1e-12);
        EXPECT_NEAR(width.LoPeriod, 1.5e-3, 1e-12);
    });
}

TEST(Counters, GiveTimerPulses)
{
    forEachCounter(CapTimerPulse, [](CounterBench& bench, uint32_t counter) {
        HeardEvents<CntrEventArgs> heard;
        const Control control = bench.select(CtrlTimerPulse);
        auto* const channel = control.channel<TmrChannelImpl>(counter);
        EXPECT_EQ(TTmrChannel_setFrequency(channel, 800), Success);
        EXPECT_NEAR(TTmrChannel_getFrequency(channel), 800, 1e-9);
        control.enable(counter);
        bench.pass(100);
        EXPECT_EQ(bench.counters.output(counter).pulses, 80'000u);

        const bool raisesEvents = bench.card.family.driver != std::string("zelrv339") &&
                                  counter < (bench.counters.count() == 4 ? 4u : 3u);
        ASSERT_EQ(hasEvent(control, EvtCntTimer0, counter), raisesEvents);
        if (raisesEvents) {
            EXPECT_NE(flagOf(control, EvtCntTimer0, counter), 0u);
            heard.listen(control, EvtCntTimer0);
            bench.pass(0.002);
            EXPECT_EQ(heard.next().Channel, int32_t(counter));
        }
    });
}

TEST(Counters, GiveOneShots)
{
    forEachCounter(CapOneShot, [](CounterBench& bench, uint32_t counter) {
        HeardEvents<CntrEventArgs> heard;
        bench.counters.connect(counter, {1000});
        bench.counters.setGate(counter, false);
        const Control control = bench.select(CtrlOneShot);
        EXPECT_EQ(TOsChannel_setDelayCount(control.channel<OsChannelImpl>(counter), 40), Success);
        control.enable(counter);
        bench.pass(1);
        bench.counters.setGate(counter, true);
        bench.pass(0.039);
        EXPECT_EQ(bench.counters.output(counter).pulses, 0u);
        bench.pass(0.001);
        EXPECT_EQ(bench.counters.output(counter).pulses, 1u);

        const bool raisesEvents = bench.card.product.id != ProductKX615 && counter < 3;
        ASSERT_EQ(hasEvent(control, EvtCntOneShot0, counter), raisesEvents);
        if (raisesEvents) {
            EXPECT_EQ(flagOf(control, EvtCntOneShot0, counter), 1u);
            bench.counters.setGate(counter, false);
            heard.listen(control, EvtCntOneShot0);
            bench.counters.setGate(counter, true);
            bench.pass(0.04);
            EXPECT_EQ(heard.next().Channel, int32_t(counter));
        }
    });
}

TEST(Counters, TellNobodyOfAShotFromBefore)
{
    HeardEvents<CntrEventArgs> heard;
    CounterBench bench(ProductKX679);
    const Control control = bench.select(CtrlOneShot);
    control.enable(0, 2);
    const auto shoot = [&](uint32_t counter) { bench.card.signal(EventId(EvtCntOneShot0 + counter)); };
    for (int times = 0; times < 20; times++) {
        heard.listen(control, EvtCntOneShot0);
        shoot(1);
        ASSERT_EQ(heard.next().Channel, 1);
        heard.stop(control, EvtCntOneShot0);
        shoot(0);
    }
}

TEST(Counters, ModulatePulses)
{
    forEachCounter(CapPwModulator, [](CounterBench& bench, uint32_t counter) {
        const Control control = bench.select(CtrlPwModulator);
        auto* const channel = control.channel<PoChannelImpl>(counter);
        const PulseWidth asked = {150e-6, 850e-6}; // 150 / 50 is a hair short of 3 as real numbers go
        EXPECT_EQ(TPoChannel_setPulseWidth(channel, &asked), Success);
        PulseWidth told = {};
        TPoChannel_getPulseWidth(channel, &told);
        control.enable(counter);
        bench.pass(0.5);
        const sim::Counters::Output output = bench.counters.output(counter);
        EXPECT_EQ(output.pulses, 500u);
        for (const PulseWidth& width : {told, output.width}) {
            EXPECT_THAT((Reals{width.HiPeriod, width.LoPeriod}),
                        ElementsAre(DoubleNear(150e-6, 1e-12), DoubleNear(850e-6, 1e-12)));
        }
    });
}

TEST(Counters, OfTheHz730WaitForTheirTrigger)
{
    CounterBench bench(ProductHZ730);
    const Control control = bench.select(CtrlPwModulator);
    auto* const channel = control.channel<PoChannelImpl>(2);
    EXPECT_EQ(TPoChannel_setTriggerSource(channel, SignalExternalTrigger2), Success);
    EXPECT_EQ(TPoChannel_setTriggerEdge(channel, FallingEdge), Success);
    EXPECT_EQ(TPoChannel_setTriggerDelayCount(channel, 0.1), Success);
    EXPECT_EQ(TPoChannel_setOutCount(channel, 30), Success);
    control.enable(2);
    bench.pass(1);
    bench.counters.setGate(2, false);
    bench.pass(0.11);
    EXPECT_EQ(bench.counters.output(2).pulses, 10u);
    bench.pass(1);
    EXPECT_EQ(bench.counters.output(2).pulses, 30u);
}

TEST(Counters, ServeOneFunctionAtATime)
{
    CounterBench bench(ProductKX679);
    const Control events = bench.select(CtrlEventCounter);
    const Control timer = bench.select(CtrlTimerPulse);
    events.enable(1, 2);
    TCntrCtrlBase_setChannelStart(timer, 0);
    EXPECT_EQ(TCntrCtrlBase_setEnabled(timer, true), ErrorFuncBusy);
    TCntrCtrlBase_setEnabled(events, false);
    EXPECT_EQ(TCntrCtrlBase_setEnabled(timer, true), Success);
}

TEST(Counters, TellTheirFilterTimeThoughTheDriverHasOneForEach)
{
    CounterBench bench(ProductKX463);
    const Control control = bench.select(CtrlEventCounter);
    EXPECT_EQ(TCntrCtrlBase_setNoiseFilterBlockTime(control, 0.04), Success);
    EXPECT_EQ(TCntrCtrlBase_getNoiseFilterBlockTime(control), 0.04);
    EXPECT_EQ(TEcChannel_setNoiseFiltered(control.channel<EcChannelImpl>(5), true), Success);
    EXPECT_THAT(bench.sent(IOCTL_CT_SET_CFG), ElementsAre(123, 0, 8, 0, 0x100));
}

} // namespace
