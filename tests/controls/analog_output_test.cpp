// Analog output as a program uses it: through the C functions, on modules whose buffer the test can see.
#include <gmock/gmock.h>

#include <atomic>
#include <condition_variable>
#include <future>
#include <numeric>
#include <thread>
#include <vector>

#include "sim/kernel.h"
#include "tests/support/handler.h"
#include "tests/support/heard_events.h"
#include "tests/support/select_fake.h"

using testing::ElementsAre;

namespace {

constexpr int32_t kDouble = sizeof(double);
constexpr int32_t kRaw = sizeof(int16_t);
void* const kOwnBuffer = reinterpret_cast<void*>(1);

class Outputs : public FakeModule<DaqAoModule> {
public:
    Outputs()
    {
        set(CFG_FeatureDataSize, kRaw);
        set(CFG_FeatureChannelNumberMax, 3);
        set(CFG_FeatureConvertClockSources, SignalInternalClock);
        set(CFG_ScanChannelCount, 2);
        set(CFG_SectionDataCount, 8);
        for (int event = EvtBufferedAoDataTransmitted; event <= EvtBufferedAoStopped; event++) {
            addEvent(EventId(event));
        }
    }

    ErrorCode WriteSamples(uint32_t start, uint32_t count, void*, double* scaled) override
    {
        volts.assign(scaled, scaled + count);
        return start + count <= 4 ? Success : WarningParamOutOfRange;
    }

    ErrorCode BfdAoPrepare(uint32_t count, void*& buffer) override
    {
        ring.assign(count, 0);
        buffer = sharesBuffer ? ring.data() : kOwnBuffer;
        return Success;
    }
    // A sample tells its channel by the thousands.
    ErrorCode BfdAoScaleData(double* values, void* samples, uint32_t count, uint32_t* position) override
    {
        for (uint32_t i = 0; i < count; i++) {
            static_cast<int16_t*>(samples)[i] = int16_t(1000 * *position + values[i]);
            *position = (*position + 1) % 2;
        }
        return scaling;
    }
    ErrorCode BfdAoSetData(uint32_t& count, void* raw, double* scaled) override
    {
        count = std::min(count, 3u);
        volts.assign(scaled, scaled + (raw ? 0 : count));
        return Success;
    }
    ErrorCode EventClearFlag(EventId event, EventStatus& status) override
    {
        const std::lock_guard lock(m_mutex);
        if (event == EvtBufferedAoDataTransmitted) {
            acknowledged.push_back(status.AiDataReady.DataCount);
        }
        return Success;
    }

    ErrorCode BfdAoRun() override { return start("endless"); }
    ErrorCode BfdAoRunOnce(bool returnsAtOnce) override
    {
        if (returnsAtOnce) {
            return start("once");
        }
        beforePlaying();
        std::unique_lock lock(m_mutex);
        m_isPlaying = true;
        m_changed.notify_all();
        m_changed.wait(lock, [this] { return !m_isPlaying; });
        lock.unlock();
        std::this_thread::sleep_for(std::chrono::milliseconds(20)); // a busy machine wakes a thread late
        runsEnded++;
        return Success;
    }
    void waitUntilPlaying()
    {
        std::unique_lock lock(m_mutex);
        m_changed.wait(lock, [this] { return m_isPlaying; });
    }
    ErrorCode BfdAoStop(uint32_t action) override
    {
        stopAction = action;
        stops++;
        return endPlaying();
    }
    ErrorCode BfdAoRelease() override { return endPlaying(); }

    bool sharesBuffer = true;
    ErrorCode scaling = Success;
    std::vector<int16_t> ring;
    std::vector<double> volts;
    std::vector<uint32_t> acknowledged;
    std::string started;
    uint32_t stopAction = 0;
    std::atomic<int> runsEnded = 0; // that a thread has waited for
    std::atomic<int> stops = 0;
    std::function<void()> beforePlaying = [] {}; // for a thread that waits

private:
    ErrorCode start(const char* how)
    {
        started = how;
        setStatus(EvtBufferedAoStopped, {});
        return Success;
    }
    ErrorCode endPlaying()
    {
        const std::lock_guard lock(m_mutex);
        m_isPlaying = false;
        m_changed.notify_all();
        return Success;
    }

    std::mutex m_mutex;
    std::condition_variable m_changed;
    bool m_isPlaying = false;
};

class AnalogOutputControl : public testing::Test {
protected:
    AnalogOutputControl() { m_device.modules[{DaqAo, 0}] = &m_outputs; }
    ~AnalogOutputControl() override { TDaqCtrlBase_Dispose(m_control); }

    void select(ControlKindBit kind)
    {
        m_control = TDaqCtrlBase_Create(kind);
        ASSERT_EQ(selectFake(m_control, m_device), Success);
    }
    // For a buffer of 8 samples, whose hardware will play the one at `offset` next.
    void selectBuffered(uint32_t offset = 0)
    {
        select(CtrlBufferedAo);
        TScanChannel_setSamples(TBufferedAoCtrl_getScanChannel(m_control), 4);
        m_outputs.setStatus(EvtBufferedAoDataTransmitted, dataStatus(0, offset));
    }

    sim::Kernel m_kernel;
    FakeDevice m_device;
    Outputs m_outputs;
    DaqCtrlBaseImpl* m_control = nullptr;
};

TEST_F(AnalogOutputControl, WritesChannelsAtOnce)
{
    select(CtrlInstantAo);
    EXPECT_EQ(TAoCtrlBase_getChannelCount(m_control), 4);
    EXPECT_EQ(TArray_getLength(TAoCtrlBase_getChannels(m_control)), 4);
    double volts[] = {1.5, -2};
    EXPECT_EQ(TInstantAoCtrl_WriteAny(m_control, 1, 2, nullptr, volts), Success);
    EXPECT_THAT(m_outputs.volts, ElementsAre(1.5, -2));
    EXPECT_EQ(TInstantAoCtrl_WriteAny(m_control, 3, 2, nullptr, volts), WarningParamOutOfRange);

    TDaqCtrlBase_Cleanup(m_control);
    EXPECT_EQ(TArray_getLength(TAoCtrlBase_getChannels(m_control)), 0);
    EXPECT_EQ(TInstantAoCtrl_WriteAny(m_control, 1, 2, nullptr, volts), ErrorFuncNotInited);
}

TEST_F(AnalogOutputControl, SetsTheReferenceOfAllChannelsWithinItsRange)
{
    m_outputs.set(CFG_ExtRefValueForBipolar, 5.0);
    select(CtrlInstantAo);
    const auto set = [&](double value) {
        EXPECT_EQ(TAoCtrlBase_setExtRefValueForBipolar(m_control, value), Success);
        const std::vector<uint8_t> written = m_outputs.writes().back().value;
        const auto* values = reinterpret_cast<const double*>(written.data());
        return std::vector(values, values + written.size() / sizeof *values);
    };
    EXPECT_EQ(set(12), std::vector(128, 12.0)); // the device knows of no range
    m_outputs.set(CFG_FeatureExtRefRange, MathInterval{IntervalClosed, 0, 10});
    EXPECT_EQ(set(12), std::vector(128, 10.0));
    EXPECT_EQ(TAoCtrlBase_getExtRefValueForBipolar(m_control), 10);
}

// A device may have one reference for all channels.
TEST_F(AnalogOutputControl, SetsTheReferenceOfOneChannel)
{
    select(CtrlInstantAo);
    auto* channel = static_cast<AoChannelImpl*>(TArray_getItem(TAoCtrlBase_getChannels(m_control), 2));
    m_outputs.set(CFG_ExtRefValueForUnipolar, 1.0, 2.0, 3.0);
    EXPECT_EQ(TAoChannel_getExtRefUnipolar(channel), 3);
    m_outputs.set(CFG_ExtRefValueForUnipolar, 7.0);
    EXPECT_EQ(TAoChannel_getExtRefUnipolar(channel), 7);
    EXPECT_EQ(TAoChannel_setExtRefUnipolar(channel, 8), Success);
    EXPECT_EQ(m_outputs.get<double>(CFG_ExtRefValueForUnipolar), 8);
}

TEST_F(AnalogOutputControl, FillsTheRingWhereTheHardwarePlaysNext)
{
    selectBuffered(5);
    int16_t samples[] = {1, 2, 3, 4, 5};
    EXPECT_EQ(TBufferedAoCtrl_SetData(m_control, kRaw, 5, samples), Success);
    EXPECT_EQ(m_outputs.get<int32_t>(CFG_SectionDataCount), 8);
    EXPECT_EQ(TBufferedAoCtrl_getBufferCapacity(m_control), 8);
    EXPECT_THAT(m_outputs.ring, ElementsAre(4, 5, 0, 0, 0, 1, 2, 3));

    double values[] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10};
    EXPECT_EQ(TBufferedAoCtrl_SetData(m_control, kDouble, 10, values), WarningParamOutOfRange);
    EXPECT_THAT(m_outputs.ring, ElementsAre(4, 1005, 6, 1007, 8, 1001, 2, 1003));
    EXPECT_THAT(m_outputs.acknowledged, ElementsAre(5, 8));
}

// The device counts the samples of both channels, the program scans.
TEST_F(AnalogOutputControl, ConvertsTheDelayOfATrigger)
{
    m_outputs.set(CFG_FeatureChannelScanMethod, SamplingInTurn);
    m_outputs.set(CFG_TriggerDelayCount, 6);
    selectBuffered();
    TriggerImpl* trigger = TBufferedAoCtrl_getTrigger(m_control, 0);
    EXPECT_EQ(TTrigger_getDelayCount(trigger), 3);
    for (auto [delay, written] : {std::pair(10, 20), std::pair(INT32_MAX, INT32_MAX)}) {
        EXPECT_EQ(TTrigger_setDelayCount(trigger, delay), WarningPropValueOutOfRange); // there is no range
        EXPECT_EQ(TBufferedAoCtrl_Prepare(m_control), Success);
        EXPECT_EQ(m_outputs.get<int32_t>(CFG_TriggerDelayCount), written);
        EXPECT_EQ(TTrigger_getDelayCount(trigger), written / 2);
    }
    EXPECT_EQ(TBufferedAoCtrl_getTrigger(m_control, 2), nullptr);
}

TEST_F(AnalogOutputControl, AcknowledgesNothingThatItCannotWrite)
{
    selectBuffered();
    double values[4] = {};
    EXPECT_EQ(TBufferedAoCtrl_SetData(m_control, kDouble, -1, values), ErrorParamOutOfRange);
    EXPECT_EQ(TBufferedAoCtrl_SetData(m_control, kDouble, 1, nullptr), ErrorBufferIsNull);
    m_outputs.scaling = ErrorParamOutOfRange;
    EXPECT_EQ(TBufferedAoCtrl_SetData(m_control, kDouble, 4, values), ErrorParamOutOfRange);
    m_outputs.setStatus(EvtBufferedAoDataTransmitted, dataStatus(0, 9));
    EXPECT_EQ(TBufferedAoCtrl_SetData(m_control, kRaw, 4, values), ErrorParamOutOfRange);
    EXPECT_THAT(m_outputs.acknowledged, ElementsAre());

    TScanChannel_setSamples(TBufferedAoCtrl_getScanChannel(m_control), INT32_MAX);
    EXPECT_EQ(TBufferedAoCtrl_Prepare(m_control), ErrorParamOutOfRange);
}

TEST_F(AnalogOutputControl, HandsDataToAModuleThatKeepsItsBuffer)
{
    m_outputs.sharesBuffer = false;
    selectBuffered();
    double values[] = {1, 2, 3, 4};
    EXPECT_EQ(TBufferedAoCtrl_SetData(m_control, kDouble, 4, values), WarningParamOutOfRange);
    EXPECT_EQ(TBufferedAoCtrl_getBuffer(m_control), kOwnBuffer);
    EXPECT_THAT(m_outputs.volts, ElementsAre(1, 2, 3));
    EXPECT_THAT(m_outputs.acknowledged, ElementsAre(3));
}

TEST_F(AnalogOutputControl, PlaysWhatItHas)
{
    selectBuffered();
    EXPECT_EQ(TBufferedAoCtrl_Start(m_control), ErrorFuncNotInited);
    EXPECT_EQ(TBufferedAoCtrl_RunOnce(m_control), ErrorFuncNotInited);
    EXPECT_EQ(TBufferedAoCtrl_SetData(m_control, kRaw, 0, nullptr), Success);
    EXPECT_EQ(TBufferedAoCtrl_Start(m_control), Success);
    EXPECT_EQ(m_outputs.started, "once");
    EXPECT_EQ(TBufferedAoCtrl_Start(m_control), ErrorFuncBusy);
    EXPECT_EQ(TBufferedAoCtrl_setStreaming(m_control, 1), ErrorFuncBusy);

    EXPECT_EQ(TBufferedAoCtrl_Stop(m_control, 3), Success);
    EXPECT_EQ(m_outputs.stopAction, 3u);
    EXPECT_EQ(TDaqCtrlBase_getState(m_control), Running); // until the hardware has stopped
    m_outputs.setStatus(EvtBufferedAoStopped, dataStatus(1));
    EXPECT_EQ(TDaqCtrlBase_getState(m_control), Stopped);

    EXPECT_EQ(TBufferedAoCtrl_setStreaming(m_control, 1), Success);
    EXPECT_EQ(TBufferedAoCtrl_Start(m_control), Success);
    EXPECT_EQ(m_outputs.started, "endless");
}

TEST_F(AnalogOutputControl, CanBeDisposedOfWhileItPlaysForAThread)
{
    selectBuffered();
    TBufferedAoCtrl_Prepare(m_control);
    auto result = std::async(std::launch::async, TBufferedAoCtrl_RunOnce, m_control);
    m_outputs.waitUntilPlaying();
    TDaqCtrlBase_Dispose(std::exchange(m_control, nullptr));
    EXPECT_EQ(result.get(), Success);
}

TEST_F(AnalogOutputControl, StartsAgainAtOnceWhenItHasStoppedForAThread)
{
    selectBuffered();
    TBufferedAoCtrl_Prepare(m_control);
    auto result = std::async(std::launch::async, TBufferedAoCtrl_RunOnce, m_control);
    m_outputs.waitUntilPlaying();
    EXPECT_EQ(TBufferedAoCtrl_Stop(m_control, StopAtOnce), Success);
    EXPECT_EQ(TBufferedAoCtrl_Start(m_control), Success);
    EXPECT_EQ(result.get(), Success);
}

// The stop comes before the run has begun, and another control has taken the buffer by then.
TEST_F(AnalogOutputControl, StopsARunOfAnotherControlsBuffer)
{
    selectBuffered();
    DaqCtrlBaseImpl* const other = std::exchange(m_control, nullptr);
    selectBuffered();
    TBufferedAoCtrl_Prepare(m_control);
    std::future<ErrorCode> stop;
    m_outputs.beforePlaying = [&] {
        EXPECT_EQ(TBufferedAoCtrl_Prepare(other), Success);
        stop = std::async(std::launch::async, TBufferedAoCtrl_Stop, m_control, StopAtOnce);
        while (m_outputs.stops == 0) {
            std::this_thread::yield();
        }
        EXPECT_EQ(TBufferedAoCtrl_Start(other), Success);
        const int stopsBefore = m_outputs.stops;
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        EXPECT_EQ(m_outputs.stops, stopsBefore); // what the other one plays itself goes on
        m_outputs.setStatus(EvtBufferedAoStopped, dataStatus(1));
        EXPECT_EQ(TDaqCtrlBase_getState(other), Stopped);
    };
    EXPECT_EQ(TBufferedAoCtrl_RunOnce(m_control), Success);
    EXPECT_EQ(stop.get(), Success);
    TDaqCtrlBase_Dispose(other);
}

TEST_F(AnalogOutputControl, StopsOneOfTheRunsThatAThreadPlaysInTurn)
{
    constexpr int kRuns = 5;
    selectBuffered();
    TBufferedAoCtrl_Prepare(m_control);
    const std::jthread player([this] {
        for (int run = 0; run < kRuns; run++) {
            EXPECT_EQ(TBufferedAoCtrl_RunOnce(m_control), Success);
        }
    });
    for (int run = 1; run <= kRuns; run++) {
        m_outputs.waitUntilPlaying();
        EXPECT_EQ(TBufferedAoCtrl_Stop(m_control, StopAtOnce), Success);
        ASSERT_EQ(m_outputs.runsEnded, run);
    }
}

// A card that plays on from its cache signals early, and once, that all is transmitted.
TEST_F(AnalogOutputControl, TellsThatTheTransferHasEndedWhenTheRunHas)
{
    HeardEvents<BfdAoEventArgs> heard;
    selectBuffered();
    heard.listen(m_control, EvtBufferedAoTransStopped);
    heard.listen(m_control, EvtBufferedAoCacheEmptied);
    heard.listen(m_control, EvtBufferedAoStopped);
    heard.stop(m_control, EvtBufferedAoStopped);
    TBufferedAoCtrl_Prepare(m_control);
    for (int run = 0; run < 2; run++) {
        m_outputs.setStatus(EvtBufferedAoStopped, {});
        TBufferedAoCtrl_Start(m_control);
        std::atomic<int> pauses = 0;
        m_kernel.onPause([&](uint32_t) {
            pauses++;
            if (pauses == 1) {
                m_outputs.signal(EvtBufferedAoCacheEmptied);
            } else if (pauses == 20) {
                m_outputs.setStatus(EvtBufferedAoStopped, dataStatus(1));
            }
        });
        m_outputs.signal(EvtBufferedAoTransStopped);
        m_outputs.signal(EvtBufferedAoStopped);
        EXPECT_EQ(heard.next().Id, EvtBufferedAoCacheEmptied);
        EXPECT_EQ(heard.next().Id, EvtBufferedAoTransStopped);
        m_kernel.onPause(nullptr);
    }
    TDaqCtrlBase_Dispose(std::exchange(m_control, nullptr));
}

// Who takes a handler away while it runs waits for it. Both of these need the end of the run.
TEST_F(AnalogOutputControl, TellsAHandlerThatComesWhileAnotherGoes)
{
    HeardEvents<BfdAoEventArgs> heard;
    Log<int> calls;
    Handler leaving{[&] {
        calls.add(1);
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
        heard.listen(m_control, EvtBufferedAoStopped);
    }};
    selectBuffered();
    leaving.listen(m_control, EvtBufferedAoTransStopped);
    TBufferedAoCtrl_Prepare(m_control);
    const auto run = [&](EventId end) {
        m_outputs.setStatus(EvtBufferedAoStopped, {});
        EXPECT_EQ(TBufferedAoCtrl_Start(m_control), Success);
        m_outputs.setStatus(EvtBufferedAoStopped, dataStatus(1));
        m_outputs.signal(end, dataStatus(1));
    };
    run(EvtBufferedAoTransStopped);
    calls.next();
    leaving.stop(m_control, EvtBufferedAoTransStopped);
    run(EvtBufferedAoStopped);
    EXPECT_EQ(heard.next().Id, EvtBufferedAoStopped);
    TDaqCtrlBase_Dispose(std::exchange(m_control, nullptr));
}

TEST_F(AnalogOutputControl, TellsHandlersHowFarTheHardwareIs)
{
    const struct {
        EventId event;
        BfdAoEventArgs args;
    } cases[] = {
        {EvtBufferedAoDataTransmitted, {EvtBufferedAoDataTransmitted, 6, 1000}},
        {EvtBufferedAoUnderrun, {EvtBufferedAoUnderrun, 0, 7}},
        {EvtBufferedAoCacheEmptied, {EvtBufferedAoCacheEmptied, 0, 0}},
        {EvtBufferedAoTransStopped, {EvtBufferedAoTransStopped, 6, 1001}},
        {EvtBufferedAoStopped, {EvtBufferedAoStopped, 6, 1001}},
    };
    selectBuffered();
    TBufferedAoCtrl_Prepare(m_control);
    TBufferedAoCtrl_Start(m_control);
    for (const auto& expected : cases) {
        std::promise<BfdAoEventArgs> heard;
        const ZelEventHandler handler = [](void*, void* args, void* heard) {
            static_cast<std::promise<BfdAoEventArgs>*>(heard)->set_value(*static_cast<BfdAoEventArgs*>(args));
        };
        TDaqCtrlBase_addEventHandler(m_control, expected.event, handler, &heard);
        m_outputs.setStatus(EvtBufferedAoUnderrun, dataStatus(7));
        m_outputs.setStatus(EvtBufferedAoDataTransmitted, dataStatus(1001, 6));
        m_outputs.setStatus(EvtBufferedAoStopped, dataStatus(expected.event >= EvtBufferedAoTransStopped));
        HANDLE event = nullptr;
        m_outputs.EventGetHandle(expected.event, event);
        SetEvent(event);
        const BfdAoEventArgs args = heard.get_future().get();
        EXPECT_EQ(args.Id, expected.args.Id);
        EXPECT_EQ(args.Offset, expected.args.Offset) << args.Id;
        EXPECT_EQ(args.Count, expected.args.Count) << args.Id;
        TDaqCtrlBase_removeEventHandler(m_control, expected.event, handler, &heard);
    }
}

} // namespace
