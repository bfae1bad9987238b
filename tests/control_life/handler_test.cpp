// A control lives as long as its handlers run, whoever lets go of it and from which thread.
#include <gtest/gtest.h>

#include <latch>
#include <thread>

#include "sim/kernel.h"
#include "tests/support/handler.h"
#include "tests/support/log.h"
#include "tests/support/select_fake.h"

namespace {

using namespace std::chrono_literals;

constexpr EventId kStopped = EvtBufferedAiStopped;

// Four inputs that never have data.
struct Inputs : FakeModule<DaqAiModule> {
    ErrorCode answer = Success;

    ErrorCode ReadSamples(uint32_t, uint32_t, void*, double*) override { return Success; }
    ErrorCode BfdAiPrepare(uint32_t&, void*&) override { return answer; }
    ErrorCode BfdAiStart() override { return answer; }
    ErrorCode BfdAiGetData(uint32_t& count, void*, double*, double*, uint32_t*, DataMark*) override
    {
        count = 0;
        return Success;
    }
};

// A running control on a device of its own.
struct Bench {
    Bench()
    {
        device.modules[{DaqAi, 0}] = &inputs;
        inputs.set(CFG_FeatureChannelNumberMax, 3);
        inputs.set(CFG_FeatureConvertClockSources, SignalInternalClock);
        inputs.addEvent(kStopped);
        for (EventId event : {EvtDeviceRemoved, EvtDeviceReconnected, EvtPropertyChanged}) {
            device.addEvent(event);
        }
        EXPECT_EQ(selectFake(control, device), Success);
        EXPECT_EQ(TWaveformAiCtrl_Start(control), Success);
    }
    ~Bench() { dispose(); }

    void dispose() { TDaqCtrlBase_Dispose(std::exchange(control, nullptr)); }
    void signal(EventId event)
    {
        event == kStopped ? inputs.signal(event, dataStatus(0, 0, 1)) : device.signal(event);
    }

    FakeDevice device;
    Inputs inputs;
    DaqCtrlBaseImpl* control = TDaqCtrlBase_Create(CtrlWaveformAi);
};

ErrorCode readForEver(DaqCtrlBaseImpl* control)
{
    double value = 0;
    return TWaveformAiCtrl_GetData(control, sizeof value, 1, &value, -1, nullptr, nullptr, nullptr, nullptr);
}

int32_t channelsOf(DaqCtrlBaseImpl* control)
{
    return TArray_getLength(TAiCtrlBase_getChannels(control));
}

class Handlers : public testing::Test {
protected:
    sim::Kernel m_kernel;
    Log<int> m_log;
};

TEST_F(Handlers, AreSentHomeAndFindTheirControlWhole)
{
    for (EventId event : {kStopped, EvtPropertyChanged}) {
        Handler handler;
        Bench bench;
        handler.react = [&, control = bench.control] {
            m_log.add(0);
            m_log.add(readForEver(control));
            m_log.add(readForEver(control));
            m_log.add(channelsOf(control));
        };
        handler.listen(bench.control, event);
        bench.signal(event);
        m_log.next();
        bench.dispose();
        EXPECT_EQ(m_log.take(0), (std::vector<int>{WarningFuncStopped, WarningFuncStopped, 4})) << event;
    }
}

TEST_F(Handlers, AreFetchedFromAnOutputThatWaitsForItsTrigger)
{
    struct Outputs : FakeModule<DaqAoModule> {
        Log<bool> runs;
        Log<bool> stops;

        ErrorCode WriteSamples(uint32_t, uint32_t, void*, double*) override { return Success; }
        ErrorCode BfdAoPrepare(uint32_t, void*&) override { return Success; }
        ErrorCode BfdAoRunOnce(bool) override
        {
            runs.add(true);
            stops.next();
            return WarningFuncStopped;
        }
        ErrorCode BfdAoStop(uint32_t) override
        {
            stops.add(true);
            return Success;
        }
    } outputs;
    outputs.set(CFG_FeatureChannelNumberMax, 0);
    outputs.set(CFG_FeatureConvertClockSources, SignalInternalClock);
    Bench bench;
    bench.device.modules[{DaqAo, 0}] = &outputs;
    DaqCtrlBaseImpl* const control = TDaqCtrlBase_Create(CtrlBufferedAo);
    ASSERT_EQ(selectFake(control, bench.device), Success);
    ASSERT_EQ(TBufferedAoCtrl_Prepare(control), Success);
    Handler handler{[&] {
        m_log.add(TBufferedAoCtrl_RunOnce(control));
        m_log.add(TBufferedAoCtrl_RunOnce(control));
    }};
    handler.listen(control, EvtPropertyChanged);
    bench.signal(EvtPropertyChanged);
    outputs.runs.next();
    TDaqCtrlBase_Dispose(control);
    EXPECT_EQ(m_log.take(0), (std::vector<int>{WarningFuncStopped, ErrorFuncNotInited}));
}

// For the thread sanitizer.
TEST_F(Handlers, NeverMeetAControlThatIsHalfBound)
{
    Handler handler;
    Bench bench;
    handler.react = [control = bench.control] {
        EXPECT_EQ(channelsOf(control), 4);
        TTrigger_setDelayCount(TWaveformAiCtrl_getTrigger(control, 0), 1);
        TWaveformAiCtrl_Start(control);
    };
    handler.listen(bench.control, EvtPropertyChanged);
    const std::jthread signaller([&](const std::stop_token& stop) {
        while (!stop.stop_requested()) {
            bench.signal(EvtPropertyChanged);
            std::this_thread::yield();
        }
    });
    for (int round = 0; round < 30; round++) {
        ASSERT_EQ(selectFake(bench.control, bench.device), Success);
        TTrigger_setDelayCount(TWaveformAiCtrl_getTrigger(bench.control, 0), round);
    }
}

TEST_F(Handlers, AreWaitedForAfterTheyHaveLetGoOfTheDevice)
{
    Handler handler;
    Bench bench;
    handler.react = [&, control = bench.control] {
        TDaqCtrlBase_Cleanup(control);
        m_log.add(0);
        std::this_thread::sleep_for(50ms);
        m_log.add(TDaqCtrlBase_getState(control));
    };
    handler.listen(bench.control, kStopped);
    bench.signal(kStopped);
    m_log.next();
    bench.dispose();
    EXPECT_EQ(m_log.take(0), std::vector<int>{Uninited});
}

TEST_F(Handlers, AreNotCalledAfterOneHasDisposedOfTheControl)
{
    Handler first;
    Handler second{[&] { m_log.add(2); }};
    Handler ofAnother{[&] { m_log.add(3); }};
    Bench bench;
    DaqCtrlBaseImpl* const another = TDaqCtrlBase_Create(CtrlInstantAi);
    ASSERT_EQ(selectFake(another, bench.device), Success);
    first.react = [&] {
        bench.dispose();
        m_log.add(1);
    };
    TDaqCtrlBase_addEventHandler(bench.control, EvtPropertyChanged, nullptr, nullptr); // is ignored
    first.listen(bench.control, EvtPropertyChanged);
    second.listen(bench.control, EvtPropertyChanged);
    ofAnother.listen(another, EvtPropertyChanged);
    bench.signal(EvtPropertyChanged);
    EXPECT_EQ(m_log.take(2), (std::vector<int>{1, 3}));
    TDaqCtrlBase_Dispose(another);
}

TEST_F(Handlers, OfTwoDevicesDoNotBlockEachOther)
{
    for (const bool cleansUp : {false, true}) {
        std::latch bothRun(2);
        Handler handlers[2];
        Bench benches[2];
        for (int own : {0, 1}) {
            handlers[own].react = [&, own, other = benches[1 - own].control] {
                bothRun.arrive_and_wait();
                if (cleansUp) {
                    TDaqCtrlBase_Cleanup(other);
                } else {
                    handlers[1 - own].stop(other, EvtDeviceRemoved);
                }
                m_log.add(channelsOf(benches[own].control));
            };
            handlers[own].listen(benches[own].control, EvtDeviceRemoved);
        }
        benches[0].signal(EvtDeviceRemoved);
        benches[1].signal(EvtDeviceRemoved);
        ASSERT_EQ(m_log.take(2), (std::vector<int>{4, 4}));
    }
}

TEST_F(Handlers, LearnOfARemovalWhileTheyRead)
{
    for (EventId event : {EvtDeviceRemoved, EvtPropertyChanged}) {
        Handler handler;
        Bench bench;
        handler.react = [&] {
            m_log.add(0);
            m_log.add(readForEver(bench.control));
        };
        handler.listen(bench.control, event);
        bench.signal(event);
        m_log.next();
        if (event != EvtDeviceRemoved) {
            bench.signal(EvtDeviceRemoved);
        }
        EXPECT_EQ(m_log.next(), WarningFuncStopped);
        TWaveformAiCtrl_Stop(bench.control);
        TWaveformAiCtrl_Release(bench.control);
        bench.inputs.answer = ErrorDeviceIoTimeOut;
        EXPECT_EQ(TWaveformAiCtrl_Start(bench.control), ErrorDeviceIoTimeOut);
        EXPECT_EQ(readForEver(bench.control), WarningFuncStopped);
    }
}

} // namespace
