// What a run leaves to tell is not told while the next one goes on, whoever has started it.
#include <gtest/gtest.h>

#include <future>
#include <optional>

#include "sim/kernel.h"
#include "sim/modules/counter_rings.h"
#include "sim/modules/counters.h"
#include "tests/support/handler.h"
#include "tests/support/heard_events.h"

namespace {

constexpr int32_t kSection = 100; // samples
constexpr double kRate = 1000;    // a second
constexpr uint64_t kSectionTime = 100'000;
constexpr uint64_t kLongTime = 3'000'000; // more than a ring lasts

using Setup = void (*)(DaqCtrlBaseImpl*);
using Operation = ErrorCode (*)(DaqCtrlBaseImpl*);

void setWaveform(DaqCtrlBaseImpl* control)
{
    TConversion_setClockRate(TWaveformAiCtrl_getConversion(control), kRate);
    TRecord_setSectionLength(TWaveformAiCtrl_getRecord(control), kSection);
    TRecord_setSectionCount(TWaveformAiCtrl_getRecord(control), 0);
}

void setAnalogOutput(DaqCtrlBaseImpl* control)
{
    TConvertClock_setRate(TBufferedAoCtrl_getConvertClock(control), kRate);
    TScanChannel_setSamples(TBufferedAoCtrl_getScanChannel(control), 10 * kSection);
    TScanChannel_setIntervalCount(TBufferedAoCtrl_getScanChannel(control), kSection);
    TBufferedAoCtrl_setStreaming(control, true);
}

ErrorCode playAnalogOutput(DaqCtrlBaseImpl* control)
{
    static double volts[10 * kSection] = {};
    const ErrorCode filled = TBufferedAoCtrl_SetData(control, sizeof *volts, 10 * kSection, volts);
    return filled ? filled : TBufferedAoCtrl_Start(control);
}

void setPorts(DaqCtrlBaseImpl* control)
{
    TConvertClock_setRate(TBufferedDiCtrl_getConvertClock(control), kRate);
    TScanPort_setSectionLength(TBufferedDiCtrl_getScanPort(control), kSection);
    TScanPort_setSectionCount(TBufferedDiCtrl_getScanPort(control), 0);
}

void setCounting(DaqCtrlBaseImpl* control)
{
    TRecord_setSectionLength(TBfdEcCtrl_getRecord(control), kSection);
    TRecord_setSectionCount(TBfdEcCtrl_getRecord(control), 0);
    TCntrCtrlBase_setChannelStart(control, 0);
}

void setTimer(DaqCtrlBaseImpl* control)
{
    XArray* const channels = TTimerPulseCtrl_getChannels(control);
    TTmrChannel_setFrequency(static_cast<TmrChannelImpl*>(TArray_getItem(channels, 0)), 10);
    TCntrCtrlBase_setChannelStart(control, 0);
}

ErrorCode enable(DaqCtrlBaseImpl* control)
{
    return TCntrCtrlBase_setEnabled(control, true);
}

ErrorCode disable(DaqCtrlBaseImpl* control)
{
    return TCntrCtrlBase_setEnabled(control, false);
}

ErrorCode stopAnalogOutput(DaqCtrlBaseImpl* control)
{
    return TBufferedAoCtrl_Stop(control, StopAtOnce);
}

const struct Kind {
    ProductId product;
    ControlKindBit bit;
    Setup setUp;
    Operation start;
    Operation stop;
    EventId first; // the event by which a run tells of its progress
    std::vector<EventId> others;
} kKinds[] = {
    {ProductKX679,
     CtrlWaveformAi,
     setWaveform,
     TWaveformAiCtrl_Start,
     TWaveformAiCtrl_Stop,
     EvtBufferedAiDataReady,
     {EvtBufferedAiOverrun, EvtBufferedAiStopped}},
    {ProductKX679,
     CtrlBufferedAo,
     setAnalogOutput,
     playAnalogOutput,
     stopAnalogOutput,
     EvtBufferedAoDataTransmitted,
     {EvtBufferedAoUnderrun, EvtBufferedAoTransStopped, EvtBufferedAoStopped}},
    {ProductKODA161,
     CtrlBufferedDi,
     setPorts,
     TBufferedDiCtrl_Start,
     TBufferedDiCtrl_Stop,
     EvtBufferedDiDataReady,
     {EvtBufferedDiOverrun, EvtBufferedDiStopped}},
    {ProductKX615,
     CtrlBfdEventCounter,
     setCounting,
     enable,
     disable,
     EvtCiDataReady,
     {EvtCiOverrun, EvtCntrStopped}},
    {ProductKX679, CtrlTimerPulse, setTimer, enable, disable, EvtCntTimer0, {}},
};

struct Bench {
    explicit Bench(const Kind& tried)
        : kind(tried)
    {
        if (auto* const rings = card.module<sim::CounterRings>()) {
            rings->connectSampleClock(kRate);
        }
    }
    ~Bench() { std::ranges::for_each(controls, TDaqCtrlBase_Dispose); }

    DaqCtrlBaseImpl* select()
    {
        const DeviceInformation device = {card.number, ModeWrite, 0, L""};
        DaqCtrlBaseImpl* const control = controls.emplace_back(TDaqCtrlBase_Create(kind.bit));
        EXPECT_EQ(TDaqCtrlBase_setSelectedDevice(control, &device), Success);
        kind.setUp(control);
        return control;
    }

    const Kind& kind;
    sim::Kernel kernel;
    sim::Card& card = kernel.plugIn(kind.product);
    std::vector<DaqCtrlBaseImpl*> controls;
};

// The first event's handler keeps the others waiting until the next run has started.
TEST(Runs, HearNothingOfTheOneBefore)
{
    for (const Kind& kind : kKinds) {
        for (const bool byAnother : {false, true}) {
            SCOPED_TRACE(testing::Message() << "row " << &kind - kKinds << (byAnother ? ", by another" : ""));
            std::promise<void> called;
            std::promise<void> started;
            Handler busy{[&, isFirst = true]() mutable {
                if (std::exchange(isFirst, false)) {
                    called.set_value();
                    started.get_future().get();
                }
            }};
            HeardEvents<EventId> heard; // all arguments begin with it
            Bench bench(kind);
            DaqCtrlBaseImpl* const before = bench.select();
            busy.listen(before, kind.first);
            EXPECT_EQ(kind.start(before), Success);
            bench.kernel.advance(kSectionTime);
            called.get_future().get();
            bench.kernel.advance(kLongTime);
            EXPECT_EQ(kind.stop(before), Success);

            DaqCtrlBaseImpl* const next = byAnother ? bench.select() : before;
            heard.listen(next, kind.first);
            for (const EventId event : kind.others) {
                heard.listen(next, event);
            }
            EXPECT_EQ(kind.start(next), Success);
            heard.listen(next, EvtPropertyChanged); // comes after all that waits now
            bench.card.signal(EvtPropertyChanged);
            started.set_value();
            EXPECT_EQ(heard.next(), EvtPropertyChanged);
            bench.kernel.advance(kSectionTime);
            EXPECT_EQ(heard.next(), kind.first);
        }
    }
}

} // namespace
