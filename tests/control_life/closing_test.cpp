// A device goes away, by a close or by its plug, while other threads and controls work with it.
#include <gtest/gtest.h>

#include <future>

#include "kvx_functions.h"
#include "sim/kernel.h"
#include "sim/modules/counters.h"
#include "tests/support/handler.h"
#include "tests/support/log.h"
#include "tests/support/select_fake.h"

namespace {

using namespace std::chrono_literals;

// A read stays in the module until the test lets it go.
struct SlowInputs : FakeModule<DaqAiModule> {
    Log<bool> entered;
    Log<bool> mayLeave;

    ErrorCode ReadSamples(uint32_t, uint32_t, void*, double*) override
    {
        entered.add(true);
        mayLeave.next();
        return Success;
    }
};

class Closing : public testing::Test {
protected:
    ~Closing() override
    {
        for (DaqCtrlBaseImpl* control : m_controls) {
            TDaqCtrlBase_Dispose(control);
        }
    }

    DaqCtrlBaseImpl* create(ControlKindBit kind)
    {
        return m_controls.emplace_back(TDaqCtrlBase_Create(kind));
    }
    DaqCtrlBaseImpl* select(ControlKindBit kind, const sim::Card& card)
    {
        DaqCtrlBaseImpl* const control = create(kind);
        const DeviceInformation device = {card.number, ModeWrite, 0, L""};
        EXPECT_EQ(TDaqCtrlBase_setSelectedDevice(control, &device), Success);
        return control;
    }

    sim::Kernel m_kernel;
    FakeDevice m_device;
    SlowInputs m_inputs;
    Handler m_handlers[2];
    Log<int> m_log;
    std::vector<DaqCtrlBaseImpl*> m_controls;
};

TEST_F(Closing, WaitsForTheCallOfAnotherThread)
{
    m_device.modules[{DaqAi, 0}] = &m_inputs;
    m_inputs.set(CFG_FeatureChannelNumberMax, 3);
    DaqCtrlBaseImpl* const control = create(CtrlInstantAi);
    double volts = 0;
    const struct {
        std::function<ErrorCode()> read;
        ErrorCode afterwards;
    } cases[] = {
        {[&] { return TInstantAiCtrl_ReadAny(control, 0, 1, nullptr, &volts); }, ErrorFuncNotInited},
        {[&] { return KvxAiReadSamples(&m_inputs, 0, 1, nullptr, &volts); }, ErrorHandleNotValid},
    };
    for (const auto& [read, afterwards] : cases) {
        ASSERT_EQ(selectFake(control, m_device), Success);
        auto reader = std::async(std::launch::async, read);
        m_inputs.entered.next();
        auto closer = std::async(std::launch::async, TDaqCtrlBase_Cleanup, control);
        EXPECT_EQ(closer.wait_for(50ms), std::future_status::timeout);
        m_inputs.mayLeave.add(true);
        EXPECT_EQ(reader.get(), Success);
        closer.get();
        EXPECT_EQ(read(), afterwards);
    }
}

TEST_F(Closing, EndsARunThatAnotherThreadWaitsFor)
{
    const sim::Card& card = m_kernel.plugIn(ProductKX679);
    void* device = nullptr;
    void* outputs = nullptr;
    void* buffer = nullptr;
    ASSERT_EQ(KvxDeviceOpen(card.number, ModeWrite, &device), Success);
    ASSERT_EQ(KvxDeviceGetModuleHandle(device, DaqAo, 0, &outputs), Success);
    ASSERT_EQ(KvxBufferedAoPrepare(outputs, 1024, &buffer), Success);
    auto run = std::async(std::launch::async, KvxBufferedAoRunOnce, outputs, 0);
    EXPECT_EQ(run.wait_for(50ms), std::future_status::timeout);
    EXPECT_EQ(KvxDeviceClose(device), Success);
    run.get();
    EXPECT_EQ(KvxDeviceOpen(card.number, ModeWrite, &device), Success) << "the card is free at once";
    KvxDeviceClose(device);
}

TEST_F(Closing, MayBeDoneByAHandlerThatTheProgramWaitsFor)
{
    sim::Card& card = m_kernel.plugIn(ProductKX679);
    DaqCtrlBaseImpl* const control = select(CtrlInstantDi, card);
    auto* const channel =
        static_cast<DiintChannelImpl*>(TArray_getItem(TInstantDiCtrl_getDiintChannels(control), 0));
    TDiintChannel_setEnabled(channel, 1);
    m_handlers[0].react = [this, control] {
        m_log.add(0);
        std::this_thread::sleep_for(50ms);
        TDaqCtrlBase_Cleanup(control);
    };
    m_handlers[0].listen(control, EvtDiInterrupt);
    ASSERT_EQ(TInstantDiCtrl_SnapStart(control), Success);
    card.signal(EventId(EvtDiInterrupt + TDiintChannel_getChannel(channel)));
    m_log.next();
    EXPECT_EQ(TInstantDiCtrl_SnapStop(control), Success);
}

// Another thread starts it all the time.
TEST_F(Closing, LeavesNoCounterRunning)
{
    const struct {
        uint32_t product;
        ControlKindBit kind;
    } cases[] = {{ProductKL236, CtrlTimerPulse}, {ProductRV862, CtrlBfdEventCounter}};
    for (const auto& row : cases) {
        sim::Card& card = m_kernel.plugIn(row.product);
        SCOPED_TRACE(card.product.name);
        DaqCtrlBaseImpl* const control = create(row.kind);
        const std::jthread program([control](const std::stop_token& stop) {
            CntrFeaturesImpl* const features = TCntrCtrlBase_getFeatures(control);
            while (!stop.stop_requested()) {
                TCntrCtrlBase_setEnabled(control, true);
                TCntrCtrlBase_getNoiseFilter(control);
                TCntrFeatures_getEcClockSources(features);
            }
        });
        const DeviceInformation device = {card.number, ModeWrite, 0, L""};
        for (int round = 0; round < 50; round++) {
            ASSERT_EQ(TDaqCtrlBase_setSelectedDevice(control, &device), Success);
            TCntrCtrlBase_setChannelStart(control, 0); // a buffered one may run already
            TDaqCtrlBase_Cleanup(control);
            ASSERT_EQ(TDaqCtrlBase_getState(control), Uninited);
            ASSERT_EQ(card.module<sim::Counters>()->function(0), CapNone);
        }
    }
}

TEST_F(Closing, MayMeetTheArmingOfInterrupts)
{
    sim::Card& card = m_kernel.plugIn(ProductKX679);
    DaqCtrlBaseImpl* const control = create(CtrlInstantDi);
    const std::jthread program([control](const std::stop_token& stop) {
        while (!stop.stop_requested()) {
            TInstantDiCtrl_SnapStart(control);
        }
    });
    const DeviceInformation device = {card.number, ModeWrite, 0, L""};
    for (int round = 0; round < 60; round++) {
        ASSERT_EQ(TDaqCtrlBase_setSelectedDevice(control, &device), Success);
        TDiintChannel_setEnabled(
            static_cast<DiintChannelImpl*>(TArray_getItem(TInstantDiCtrl_getDiintChannels(control), 0)), 1);
        TDaqCtrlBase_Cleanup(control);
    }
}

// Two threads select a device for the same control, and a third lets go of it.
TEST_F(Closing, MayMeetTheNextSelection)
{
    const DeviceInformation device = {m_kernel.plugIn(ProductKX679).number, ModeWrite, 0, L""};
    for (const ControlKindBit kind : {CtrlInstantDi, CtrlWaveformAi, CtrlBufferedAo, CtrlEventCounter}) {
        DaqCtrlBaseImpl* const control = create(kind);
        {
            std::vector<std::jthread> threads;
            for (int thread = 0; thread < 2; thread++) {
                threads.emplace_back([&] {
                    for (int round = 0; round < 50; round++) {
                        const ErrorCode result = TDaqCtrlBase_setSelectedDevice(control, &device);
                        EXPECT_TRUE(result == Success || result == ErrorFuncBusy) << result;
                    }
                });
            }
            for (int round = 0; round < 100; round++) {
                TDaqCtrlBase_Cleanup(control);
            }
        }
        EXPECT_EQ(TDaqCtrlBase_setSelectedDevice(control, &device), Success);
        EXPECT_EQ(TDaqCtrlBase_getState(control), Idle);
    }
}

TEST_F(Closing, ByThePlugEndsTheRunsOfControlsWithoutHandlers)
{
    sim::Card& card = m_kernel.plugIn(ProductRV862);
    DaqCtrlBaseImpl* const input = select(CtrlWaveformAi, card);
    DaqCtrlBaseImpl* const watcher = select(CtrlInstantDi, card);
    for (EventId event : {EvtDeviceRemoved, EvtDeviceReconnected}) {
        m_handlers[event].react = [this, event] { m_log.add(event); };
        m_handlers[event].listen(watcher, event);
    }
    ASSERT_EQ(TWaveformAiCtrl_Start(input), Success);
    card.unplug();
    EXPECT_EQ(m_log.next(), EvtDeviceRemoved);
    EXPECT_EQ(TDaqCtrlBase_getState(input), Idle);
    card.replug();
    EXPECT_EQ(m_log.next(), EvtDeviceReconnected);
    EXPECT_EQ(TWaveformAiCtrl_Start(input), Success);
    EXPECT_EQ(TDaqCtrlBase_getState(input), Running);
}

} // namespace
