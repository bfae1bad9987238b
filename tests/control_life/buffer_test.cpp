// Two controls on one card: its buffer has one owner, and whoever waits learns that the run has ended.
#include <gtest/gtest.h>

#include <future>

#include "kvx_functions.h"
#include "linux/ioctls.h"
#include "sim/kernel.h"
#include "sim/modules/analog_input.h"
#include "tests/support/handler.h"

namespace {

class OneBuffer : public testing::Test {
protected:
    ~OneBuffer() override
    {
        for (DaqCtrlBaseImpl* control : m_controls) {
            TDaqCtrlBase_Dispose(control);
        }
    }

    DaqCtrlBaseImpl* select(ControlKindBit kind)
    {
        DaqCtrlBaseImpl* const control = m_controls.emplace_back(TDaqCtrlBase_Create(kind));
        const DeviceInformation device = {m_card.number, ModeWrite, 0, L""};
        EXPECT_EQ(TDaqCtrlBase_setSelectedDevice(control, &device), Success);
        return control;
    }
    DaqCtrlBaseImpl* selectStreaming()
    {
        DaqCtrlBaseImpl* const control = select(CtrlWaveformAi);
        TRecord_setSectionLength(TWaveformAiCtrl_getRecord(control), 100);
        TRecord_setSectionCount(TWaveformAiCtrl_getRecord(control), 0);
        return control;
    }
    void acquire(uint64_t scans) { m_card.module<sim::AnalogInput>()->clocked.acquire(scans); }

    // The result, and how many samples came.
    static std::pair<ErrorCode, int32_t> read(DaqCtrlBaseImpl* control, int32_t count)
    {
        std::vector<double> data(size_t(count), 0);
        int32_t returned = 0;
        const ErrorCode result = TWaveformAiCtrl_GetData(control, sizeof(double), count, data.data(), -1,
                                                         &returned, nullptr, nullptr, nullptr);
        return {result, returned};
    }
    // Returns when the run has begun.
    static std::future<ErrorCode> runOnce(DaqCtrlBaseImpl* control)
    {
        auto result = std::async(std::launch::async, TBufferedAiCtrl_RunOnce, control);
        while (TDaqCtrlBase_getState(control) != Running) {
            std::this_thread::yield();
        }
        return result;
    }

    sim::Kernel m_kernel;
    sim::Card& m_card = m_kernel.plugIn(ProductKX679);
    Handler m_handler;
    std::vector<DaqCtrlBaseImpl*> m_controls;
};

TEST_F(OneBuffer, IsSafeFromAControlThatHadItBefore)
{
    DaqCtrlBaseImpl* const earlier = selectStreaming();
    DaqCtrlBaseImpl* const owner = selectStreaming();
    ASSERT_EQ(TWaveformAiCtrl_Prepare(earlier), Success);
    ASSERT_EQ(TWaveformAiCtrl_Start(owner), Success);
    acquire(200);

    EXPECT_EQ(TWaveformAiCtrl_Stop(earlier), Success);
    EXPECT_EQ(TWaveformAiCtrl_Start(earlier), ErrorFuncBusy);
    EXPECT_EQ(TWaveformAiCtrl_getBuffer(earlier), nullptr);
    EXPECT_EQ(read(earlier, 100).first, ErrorFuncNotInited);
    TDaqCtrlBase_Cleanup(earlier);

    acquire(200);
    EXPECT_EQ(TDaqCtrlBase_getState(owner), Running);
    EXPECT_EQ(read(owner, 400), std::pair(Success, 400));
}

TEST_F(OneBuffer, EndsTheRunWhenTheProgramTakesIt)
{
    DaqCtrlBaseImpl* const control = select(CtrlBufferedAi);
    const std::function<void()> takings[] = {
        [&] { KvxBufferedAiRelease(TDaqCtrlBase_getModule(control)); },
        [&] { KvxDeviceReset(TDeviceCtrl_getDevice(TDaqCtrlBase_getDevice(control)), 1); },
        [&] {
            void* device = nullptr;
            KvxDeviceOpen(m_card.number, ModeWriteWithReset, &device);
            KvxDeviceClose(device);
        },
    };
    for (const auto& take : takings) {
        auto result = runOnce(control);
        take();
        EXPECT_EQ(result.get(), WarningFuncStopped);
        EXPECT_EQ(TDaqCtrlBase_getState(control), Idle);
        EXPECT_EQ(TBufferedAiCtrl_getBuffer(control), nullptr);
    }
}

TEST_F(OneBuffer, HasBeenFilledThoughAHandlerStartsAgain)
{
    DaqCtrlBaseImpl* const control = select(CtrlBufferedAi);
    TBufferedAiCtrl_setStreaming(control, 1);
    m_handler.react = [&, control] { TBufferedAiCtrl_Start(control); };
    m_handler.listen(control, EvtBufferedAiStopped);
    auto result = runOnce(control);
    acquire(5000);
    EXPECT_EQ(result.get(), Success);
}

TEST_F(OneBuffer, NeverGivesAReaderTheDataOfTwoRuns)
{
    DaqCtrlBaseImpl* const control = selectStreaming();
    ASSERT_EQ(TWaveformAiCtrl_Start(control), Success);
    acquire(400);
    auto reader = std::async(std::launch::async, read, control, 800);
    for (int32_t unread = 1, offset = 0; unread != 0; std::this_thread::yield()) {
        TWaveformAiCtrl_GetBufferStatus(control, &unread, &offset);
    }
    TWaveformAiCtrl_Stop(control);
    ASSERT_EQ(TWaveformAiCtrl_Start(control), Success);
    acquire(400);
    EXPECT_EQ(reader.get(), std::pair(WarningFuncStopped, 400));
}

TEST_F(OneBuffer, ComesNoMoreWhenTheProgramStops)
{
    DaqCtrlBaseImpl* const control = selectStreaming();
    ASSERT_EQ(TWaveformAiCtrl_Prepare(control), Success);
    TConversion_setClockRate(TWaveformAiCtrl_getConversion(control), 2000);
    ASSERT_EQ(TDaqCtrlBase_getState(control), Idle);
    auto reader = std::async(std::launch::async, read, control, 100);
    while (reader.wait_for(std::chrono::milliseconds(1)) != std::future_status::ready) {
        EXPECT_EQ(TWaveformAiCtrl_Stop(control), Success);
    }
    EXPECT_EQ(reader.get(), std::pair(WarningFuncStopped, 0));
}

TEST_F(OneBuffer, IsFilledOnWhenTheModuleCannotBeStopped)
{
    DaqCtrlBaseImpl* const control = selectStreaming();
    ASSERT_EQ(TWaveformAiCtrl_Start(control), Success);
    m_card.refuse(IOCTL_FAI_EXEC);
    for (int attempt = 0; attempt < 2; attempt++) {
        EXPECT_EQ(TWaveformAiCtrl_Stop(control), ErrorDeviceIoTimeOut);
        EXPECT_EQ(TDaqCtrlBase_getState(control), Running);
    }
    acquire(200);
    EXPECT_EQ(read(control, 200), std::pair(Success, 200));
}

TEST_F(OneBuffer, TakesTheWaitForRecordsWithIt)
{
    DaqCtrlBaseImpl* const control = select(CtrlWaveformAi);
    TRecord_setSectionCount(TWaveformAiCtrl_getRecord(control), 2);
    TriggerImpl* const trigger = TWaveformAiCtrl_getTrigger(control, 0);
    ASSERT_EQ(TTrigger_setSource(trigger, SignalExternalTrigger0), Success);
    ASSERT_EQ(TTrigger_setAction(trigger, TriggerStops), Success);
    ASSERT_EQ(TTrigger_setDelayCount(trigger, 100), Success);
    ASSERT_EQ(TWaveformAiCtrl_Prepare(control), Success);
    TWaveformAiCtrl_Release(control);
    EXPECT_EQ(read(control, 1).first, ErrorFuncNotInited);
    ASSERT_EQ(TWaveformAiCtrl_Prepare(control), Success);
    TDaqCtrlBase_Cleanup(control);
    EXPECT_EQ(read(control, 1).first, ErrorFuncNotSpted);
}

TEST_F(OneBuffer, TellsItsSizeInAdvance)
{
    DaqCtrlBaseImpl* const control = select(CtrlBufferedAi);
    TScanChannel_setChannelCount(TBufferedAiCtrl_getScanChannel(control), 4);
    TScanChannel_setSamples(TBufferedAiCtrl_getScanChannel(control), 2048);
    EXPECT_EQ(TBufferedAiCtrl_getBufferCapacity(control), 8192);
    ASSERT_EQ(TBufferedAiCtrl_Prepare(control), Success);
    EXPECT_EQ(TBufferedAiCtrl_getBufferCapacity(control), 8192);
}

} // namespace
