// Analog input as a program uses it: through the C functions, on a simulated card and its real driver.
#include <gtest/gtest.h>
#include <math.h>

#include <atomic>
#include <future>
#include <vector>

#include "sim/kernel.h"
#include "sim/modules/analog_input.h"
#include "zelkctrl.h"

namespace {

constexpr int32_t kDouble = sizeof(double);

class AnalogInputControl : public testing::Test {
protected:
    AnalogInputControl()
    {
        for (uint32_t channel = 0; channel < 16; channel++) {
            m_card.module<sim::AnalogInput>()->connect(channel,
                                                       sim::ramp(channel * 0.25, channel * 0.25 + 1, 1));
        }
    }
    ~AnalogInputControl() override { TDaqCtrlBase_Dispose(m_control); }

    void select(ControlKindBit kind)
    {
        const DeviceInformation device = {
            .DeviceNumber = -1, .DeviceMode = ModeWrite, .ModuleIndex = 0, .Description = L"KX-679,BID#0"};
        m_control = TDaqCtrlBase_Create(kind);
        ASSERT_EQ(TDaqCtrlBase_setSelectedDevice(m_control, &device), Success);
    }

    // What the ramp of a channel reads at a scan.
    static double expected(uint32_t channel, size_t scan, double rate)
    {
        return channel * 0.25 + fmod(double(scan) / rate, 1);
    }

    sim::Kernel m_kernel;
    sim::Card& m_card = m_kernel.plugIn(ProductKX679);
    DaqCtrlBaseImpl* m_control = nullptr;
};

TEST_F(AnalogInputControl, ReadsChannelsAtOnce)
{
    select(CtrlInstantAi);
    EXPECT_EQ(TAiCtrlBase_getChannelCount(m_control), 16);
    EXPECT_EQ(TArray_getLength(TAiCtrlBase_getChannels(m_control)), 16);
    double volts[3];
    EXPECT_EQ(TInstantAiCtrl_ReadAny(m_control, 4, 3, nullptr, volts), Success);
    EXPECT_NEAR(volts[2], 1.5, 0.01);

    TDaqCtrlBase_Cleanup(m_control);
    EXPECT_EQ(TArray_getLength(TAiCtrlBase_getChannels(m_control)), 0);
    EXPECT_EQ(TInstantAiCtrl_ReadAny(m_control, 4, 3, nullptr, volts), ErrorFuncNotInited);
}

TEST_F(AnalogInputControl, FillsOneBuffer)
{
    select(CtrlBufferedAi);
    ScanChannelImpl* scan = TBufferedAiCtrl_getScanChannel(m_control);
    TScanChannel_setChannelStart(scan, 4);
    TScanChannel_setChannelCount(scan, 2);
    TScanChannel_setSamples(scan, 3000);
    TScanChannel_setIntervalCount(scan, 1000);
    TConvertClock_setRate(TBufferedAiCtrl_getConvertClock(m_control), 10000);
    ASSERT_EQ(TBufferedAiCtrl_Start(m_control), Success);
    EXPECT_EQ(TBufferedAiCtrl_getBufferCapacity(m_control), 6000);
    EXPECT_EQ(TBufferedAiCtrl_setStreaming(m_control, 1), ErrorFuncBusy);
    m_card.module<sim::AnalogInput>()->clocked.acquire(5000);
    EXPECT_EQ(TDaqCtrlBase_getState(m_control), Stopped);

    std::vector<double> data(6000);
    ASSERT_EQ(TBufferedAiCtrl_GetData(m_control, kDouble, 6000, data.data()), Success);
    for (size_t i = 0; i < data.size(); i++) {
        ASSERT_NEAR(data[i], expected(4 + i % 2, i / 2, 10000), 0.001) << i;
    }
}

TEST_F(AnalogInputControl, RunsOnceForAThread)
{
    select(CtrlBufferedAi);
    auto result = std::async(std::launch::async, TBufferedAiCtrl_RunOnce, m_control);
    while (TDaqCtrlBase_getState(m_control) != Running) {
    }
    m_card.module<sim::AnalogInput>()->clocked.acquire(1000);
    EXPECT_EQ(result.wait_for(std::chrono::milliseconds(1)), std::future_status::timeout);
    m_card.module<sim::AnalogInput>()->clocked.acquire(5000);
    EXPECT_EQ(result.get(), Success);
    EXPECT_EQ(TDaqCtrlBase_getState(m_control), Stopped);
}

TEST_F(AnalogInputControl, HandsStreamingDataToAHandler)
{
    struct Heard {
        DaqCtrlBaseImpl* control;
        std::vector<double> data;
        std::atomic<size_t> count;
    } heard = {};
    select(CtrlBufferedAi);
    heard.control = m_control;
    TBufferedAiCtrl_setStreaming(m_control, 1);
    TDaqCtrlBase_addEventHandler(
        m_control, EvtBufferedAiDataReady,
        [](void*, void* args, void* user) {
            auto& heard = *static_cast<Heard*>(user);
            const int32_t count = static_cast<BfdAiEventArgs*>(args)->Count;
            const size_t before = heard.data.size();
            heard.data.resize(before + size_t(count));
            TBufferedAiCtrl_GetData(heard.control, kDouble, count, &heard.data[before]);
            heard.count = heard.data.size();
        },
        &heard);
    ASSERT_EQ(TBufferedAiCtrl_Start(m_control), Success);
    for (size_t done = 1024; done <= 10 * 1024; done += 1024) {
        m_card.module<sim::AnalogInput>()->clocked.acquire(1024);
        while (heard.count < done) {
        }
    }
    EXPECT_EQ(TBufferedAiCtrl_Stop(m_control), Success);
    for (size_t i = 0; i < heard.data.size(); i++) {
        ASSERT_NEAR(heard.data[i], expected(0, i, 1000), 0.001) << i;
    }
}

TEST_F(AnalogInputControl, WaitsForData)
{
    select(CtrlWaveformAi);
    TRecord_setSectionLength(TWaveformAiCtrl_getRecord(m_control), 100);
    TRecord_setSectionCount(TWaveformAiCtrl_getRecord(m_control), 0);
    ASSERT_EQ(TWaveformAiCtrl_Start(m_control), Success);
    m_card.module<sim::AnalogInput>()->clocked.acquire(600);
    std::vector<double> data(1000);
    int32_t returned = 0;
    const auto read = [&](int32_t count, int32_t timeout) {
        return TWaveformAiCtrl_GetData(m_control, kDouble, count, data.data(), timeout, &returned, nullptr,
                                       nullptr, nullptr);
    };
    EXPECT_EQ(read(1000, 0), WarningFuncTimeout);
    EXPECT_EQ(returned, 600);
    EXPECT_EQ(read(1000, 5), WarningFuncTimeout);
    EXPECT_EQ(returned, 0);
    m_card.module<sim::AnalogInput>()->clocked.acquire(300);
    TWaveformAiCtrl_Stop(m_control);
    EXPECT_EQ(read(1000, -1), WarningFuncStopped);
    EXPECT_EQ(returned, 300);
    EXPECT_NEAR(data[0], expected(0, 600, 1000), 0.001);
}

} // namespace
