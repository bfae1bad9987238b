// Threads that read from a buffered control: what ends their waits, and how they get along with each other.
#include <gtest/gtest.h>

#include <chrono>
#include <condition_variable>
#include <future>
#include <numeric>
#include <thread>
#include <vector>

#include "sim/kernel.h"
#include "tests/support/heard_events.h"
#include "tests/support/select_fake.h"

namespace {

// Hands out the samples that the test delivers: 0, 1, 2 and so on.
class Inputs : public FakeModule<DaqAiModule> {
public:
    Inputs()
    {
        set(CFG_FeatureDataSize, 2);
        set(CFG_FeatureChannelNumberMax, 0);
        set(CFG_FeatureConvertClockSources, SignalInternalClock);
        set(CFG_FeatureTriggersCount, 1);
        set(CFG_ScanChannelCount, 1);
        for (EventId event : {EvtBufferedAiDataReady, EvtBufferedAiOverrun, EvtBufferedAiStopped}) {
            addEvent(event);
        }
    }

    void deliver(uint32_t count)
    {
        {
            const std::lock_guard lock(m_mutex);
            m_ready += count;
        }
        signal(EvtBufferedAiDataReady, dataStatus(count));
    }
    void waitUntilTaken()
    {
        std::unique_lock lock(m_mutex);
        m_taken.wait(lock, [&] { return m_ready == 0; });
    }

    ErrorCode ReadSamples(uint32_t, uint32_t, void*, double*) override { return Success; }
    ErrorCode BfdAiPrepare(uint32_t& count, void*& buffer) override
    {
        count = capacity;
        buffer = this;
        return Success;
    }
    ErrorCode BfdAiStart() override
    {
        setStatus(EvtBufferedAiStopped, {});
        return Success;
    }
    ErrorCode BfdAiStop() override
    {
        signal(EvtBufferedAiStopped, dataStatus(0, 0, 1));
        return Success;
    }
    ErrorCode BfdAiRelease() override { return Success; }
    ErrorCode BfdAiGetData(uint32_t& count, void*, double* values, double*, uint32_t*, DataMark*) override
    {
        const std::lock_guard lock(m_mutex);
        count = leavesRecord.exchange(false) ? 0 : std::min(count, m_ready);
        std::iota(values, values + count, m_next);
        m_next += count;
        m_ready -= count;
        m_taken.notify_all();
        return endsRecord ? WarningRecordEnd : Success;
    }

    ErrorCode EventGetStatus(EventId id, EventStatus& status) override
    {
        const ErrorCode result = FakeModule::EventGetStatus(id, status);
        status.AiDataReady.Stopped &= id != EvtBufferedAiStopped || --looksUntilEnd < 0;
        return result;
    }

    uint32_t capacity = 1000;
    std::atomic<int> looksUntilEnd = 0; // at the status
    std::atomic<bool> endsRecord = false;
    std::atomic<bool> leavesRecord = false; // in its next call, one that has been read to its end

private:
    std::mutex m_mutex;
    std::condition_variable m_taken;
    uint32_t m_ready = 0;
    double m_next = 0;
};

struct Data {
    ErrorCode result;
    std::vector<double> values;
};

Data read(DaqCtrlBaseImpl* control, int32_t count, int32_t timeout)
{
    Data data = {Success, std::vector<double>(size_t(count))};
    int32_t returned = -1;
    data.result = TWaveformAiCtrl_GetData(control, sizeof(double), count, data.values.data(), timeout,
                                          &returned, nullptr, nullptr, nullptr);
    data.values.resize(size_t(returned));
    return data;
}

class BufferedControl : public testing::Test {
protected:
    BufferedControl()
    {
        m_device.modules[{DaqAi, 0}] = &m_inputs;
        m_device.addEvent(EvtDeviceRemoved);
        start();
    }
    ~BufferedControl() override { TDaqCtrlBase_Dispose(m_control); }

    void start()
    {
        EXPECT_EQ(selectFake(m_control, m_device), Success);
        EXPECT_EQ(TWaveformAiCtrl_Start(m_control), Success);
    }

    std::future<Data> startReader(int32_t count)
    {
        return std::async(std::launch::async, read, m_control, count, -1);
    }
    // Wants 10 samples and has got 3 when this returns.
    std::future<Data> startWaiting()
    {
        m_inputs.deliver(3);
        auto reader = startReader(10);
        m_inputs.waitUntilTaken();
        return reader;
    }

    sim::Kernel m_kernel;
    FakeDevice m_device;
    Inputs m_inputs;
    DaqCtrlBaseImpl* m_control = TDaqCtrlBase_Create(CtrlWaveformAi);
};

TEST_F(BufferedControl, SendsReadersHomeWhenNoMoreDataCanCome)
{
    const std::function<void()> endings[] = {
        [&] { TWaveformAiCtrl_Stop(m_control); },
        [&] { TWaveformAiCtrl_Release(m_control); },
        [&] { TDaqCtrlBase_Cleanup(m_control); },
        [&] { m_device.signal(EvtDeviceRemoved); },
        [&] { TDaqCtrlBase_Dispose(std::exchange(m_control, nullptr)); },
    };
    for (size_t i = 0; i < std::size(endings); i++) {
        start();
        auto reader = startWaiting();
        endings[i]();
        const Data data = reader.get();
        EXPECT_EQ(data.result, WarningFuncStopped) << i;
        EXPECT_EQ(data.values.size(), 3u) << i;
    }
}

// It counts in 32 bits how far it is ahead, which a recording for hours would overtake.
TEST_F(BufferedControl, AsksAModuleThatNobodyReadsHowFarItIs)
{
    m_inputs.capacity = INT32_MAX;
    start();
    const int before = m_inputs.looksUntilEnd;
    m_inputs.deliver(3);
    const auto late = std::chrono::steady_clock::now() + kTooLong;
    while (m_inputs.looksUntilEnd == before && std::chrono::steady_clock::now() < late) {
        std::this_thread::yield();
    }
    EXPECT_LT(m_inputs.looksUntilEnd, before);
}

TEST_F(BufferedControl, CanBeDisposedOfByAHandlerWhileAThreadReads)
{
    std::promise<void> disposed;
    TDaqCtrlBase_addEventHandler(
        m_control, EvtBufferedAiOverrun,
        [](void* sender, void*, void* disposed) {
            TDaqCtrlBase_Dispose(static_cast<DaqCtrlBaseImpl*>(sender));
            static_cast<std::promise<void>*>(disposed)->set_value();
        },
        &disposed);
    auto reader = startWaiting();
    m_control = nullptr;
    m_inputs.signal(EvtBufferedAiOverrun);
    EXPECT_EQ(reader.get().result, WarningFuncStopped);
    disposed.get_future().get();
}

TEST_F(BufferedControl, LetsAHandlerReadWhileAThreadWaits)
{
    std::atomic<size_t> taken = 0;
    TDaqCtrlBase_addEventHandler(
        m_control, EvtBufferedAiDataReady,
        [](void* sender, void*, void* taken) {
            const Data data = read(static_cast<DaqCtrlBaseImpl*>(sender), 1, 0);
            *static_cast<std::atomic<size_t>*>(taken) += data.values.size();
        },
        &taken);
    auto reader = startReader(10);
    while (taken == 0) {
        m_inputs.deliver(5);
    }
    m_inputs.deliver(10);
    EXPECT_EQ(reader.get().result, Success);
    TDaqCtrlBase_Cleanup(m_control);
}

TEST_F(BufferedControl, ServesReadersOneAfterTheOther)
{
    auto first = startWaiting();
    EXPECT_EQ(read(m_control, 1, 5).result, WarningFuncTimeout);
    auto second = startReader(5);
    m_inputs.deliver(7);
    EXPECT_EQ(first.get().values.back(), 9);
    m_inputs.deliver(5);
    EXPECT_EQ(second.get().values, (std::vector<double>{10, 11, 12, 13, 14}));
}

// Until the trigger has come, and its delay has passed, it isn't known where the record began.
TEST_F(BufferedControl, ReadsWholeRecordsAroundAStopTrigger)
{
    m_inputs.set(CFG_RecordSectionCount, 2);
    m_inputs.set(CFG_TriggerSource, SignalInternalClock);
    m_inputs.set(CFG_TriggerAction, TriggerStops);
    start();
    m_inputs.deliver(100);
    m_inputs.endsRecord = true;
    EXPECT_EQ(read(m_control, 200, 5).result, WarningFuncTimeout);
    m_inputs.setStatus(EvtBufferedAiStopped, dataStatus(0, 0, 0, 1));
    const Data record = read(m_control, 200, -1);
    EXPECT_EQ(record.result, WarningRecordEnd);
    EXPECT_EQ(record.values.size(), 100u);
    m_inputs.deliver(10);
    EXPECT_EQ(read(m_control, 10, 0).values.size(), 0u);
}

TEST_F(BufferedControl, ReadsRecordsThatAreLeftAfterTheStop)
{
    m_inputs.deliver(100);
    m_inputs.setStatus(EvtBufferedAiStopped, dataStatus(0, 0, 1));
    m_inputs.leavesRecord = true;
    EXPECT_EQ(read(m_control, 100, 0).values.size(), 100u);
    EXPECT_EQ(read(m_control, 100, -1).result, WarningFuncStopped);
}

// Its signal can come in the next run, before the state shows it, before that of the last data, and once
// more.
TEST_F(BufferedControl, TellsTheEndOfARunOnceAndLast)
{
    HeardEvents<BfdAiEventArgs> heard;
    for (const EventId event : {EvtBufferedAiDataReady, EvtBufferedAiOverrun, EvtBufferedAiStopped}) {
        heard.listen(m_control, event);
    }
    for (int run = 0; run < 3; run++) {
        m_inputs.signal(EvtBufferedAiStopped);
        m_inputs.signal(EvtBufferedAiOverrun);
        EXPECT_EQ(heard.next().Id, EvtBufferedAiOverrun);
        m_inputs.setStatus(EvtBufferedAiDataReady, dataStatus(100));
        m_inputs.looksUntilEnd = 3;
        m_inputs.signal(EvtBufferedAiStopped, dataStatus(0, 0, 1));
        EXPECT_EQ(heard.next().Id, EvtBufferedAiDataReady);
        EXPECT_EQ(heard.next().Id, EvtBufferedAiStopped);
        m_inputs.signal(EvtBufferedAiStopped, dataStatus(0, 0, 1));
        m_inputs.signal(EvtBufferedAiDataReady, dataStatus(100));
        m_inputs.signal(EvtBufferedAiOverrun);
        EXPECT_EQ(heard.next().Id, EvtBufferedAiOverrun);
        EXPECT_EQ(TWaveformAiCtrl_Start(m_control), Success);
    }
    TDaqCtrlBase_Dispose(std::exchange(m_control, nullptr));
}

TEST_F(BufferedControl, RefusesRequestsThatItCannotServe)
{
    const struct {
        int32_t elementSize;
        int32_t count;
        bool hasBuffer;
        ErrorCode result;
    } cases[] = {
        {8, -1, true, ErrorParamOutOfRange},
        {8, 1, false, ErrorBufferIsNull},
        {4, 1, true, ErrorFuncNotSpted},
    };
    for (const auto& request : cases) {
        double data = 0;
        int32_t returned = -1;
        EXPECT_EQ(TWaveformAiCtrl_GetData(m_control, request.elementSize, request.count,
                                          request.hasBuffer ? &data : nullptr, -1, &returned, nullptr,
                                          nullptr, nullptr),
                  request.result);
        EXPECT_EQ(returned, 0);
    }
}

} // namespace
