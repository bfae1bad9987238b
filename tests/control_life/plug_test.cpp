// A module is unplugged and plugged in again, while several controls of a program have it open.
#include <gtest/gtest.h>

#include <thread>

#include "sim/kernel.h"
#include "sim/modules/counters.h"
#include "tests/fusion/rack.h"
#include "tests/support/heard_events.h"

namespace {

class Plug {
public:
    explicit Plug(uint32_t product)
        : card(m_kernel.plugIn(product))
    {
    }
    ~Plug() { std::ranges::for_each(m_controls, TDaqCtrlBase_Dispose); }

    DaqCtrlBaseImpl* select(ControlKindBit kind, AccessMode mode = ModeWrite)
    {
        const DeviceInformation device = {card.number, mode, 0, L""};
        DaqCtrlBaseImpl* const control = m_controls.emplace_back(TDaqCtrlBase_Create(kind));
        EXPECT_EQ(TDaqCtrlBase_setSelectedDevice(control, &device), Success) << card.product.name;
        return control;
    }

    void pass(uint64_t microseconds) { m_kernel.advance(microseconds); }

private:
    sim::Kernel m_kernel;
    std::vector<DaqCtrlBaseImpl*> m_controls;

public:
    sim::Card& card;
};

bool comesTrue(const std::function<bool()>& condition)
{
    using Clock = std::chrono::steady_clock;
    for (const auto end = Clock::now() + kTooLong; Clock::now() < end;) {
        if (condition()) {
            return true;
        }
        std::this_thread::yield();
    }
    return false;
}

// Whichever event it is for, and whichever control has it.
TEST(UnpluggedModule, WorksAgainWithOneHandler)
{
    for (const uint32_t product : {ProductRV302, ProductRV343, ProductRV862, ProductKODA161}) {
        for (const EventId event : {EvtDeviceRemoved, EvtDeviceReconnected}) {
            for (const AccessMode mode : {ModeWrite, ModeRead}) {
                HeardEvents<DeviceEventArgs> heard;
                Plug plug(product);
                SCOPED_TRACE(testing::Message() << plug.card.product.name << event << mode);
                DaqCtrlBaseImpl* const outputs = plug.select(CtrlInstantDo);
                DaqCtrlBaseImpl* const inputs = plug.select(CtrlInstantDi, ModeRead);
                heard.listen(plug.select(CtrlInstantDi, mode), event);
                uint8_t levels = 0;
                for (int times = 0; times < 2; times++) {
                    plug.card.unplug();
                    EXPECT_TRUE(ZelFailed(TInstantDoCtrl_WriteAny(outputs, 0, 1, &levels)));
                    plug.card.replug();
                    EXPECT_EQ(heard.next().Id, event);
                    EXPECT_TRUE(comesTrue(
                        [&] { return TInstantDoCtrl_WriteAny(outputs, 0, 1, &levels) == Success; }));
                    EXPECT_TRUE(
                        comesTrue([&] { return TInstantDiCtrl_ReadAny(inputs, 0, 1, &levels) == Success; }));
                }
            }
        }
    }
}

constexpr std::pair<EventId, bool> kLateHandlers[] = {
    {EvtDeviceRemoved, false},
    {EvtDeviceRemoved, true}, // the module is back already
    {EvtDeviceReconnected, false},
    {EvtDeviceReconnected, true},
};

// While the module was away, or even later. A waiting input hears of it by itself, which must not keep it
// from the driver.
TEST(UnpluggedModule, WorksAgainWithAHandlerThatCameLate)
{
    for (const uint32_t product : {ProductRV302, ProductRV343, ProductRV862, ProductKODA161}) {
        for (const auto& [event, isBack] : kLateHandlers) {
            HeardEvents<DeviceEventArgs> heard;
            Plug plug(product);
            SCOPED_TRACE(testing::Message() << plug.card.product.name << event << isBack);
            DaqCtrlBaseImpl* const outputs = plug.select(CtrlInstantDo);
            DaqCtrlBaseImpl* const input = product == ProductRV862 ? plug.select(CtrlWaveformAi) : nullptr;
            ASSERT_EQ(input ? TWaveformAiCtrl_Start(input) : Success, Success);
            plug.card.unplug();
            EXPECT_TRUE(comesTrue([&] { return !input || TDaqCtrlBase_getState(input) == Idle; }));
            if (isBack) {
                plug.card.replug();
            }
            heard.listen(outputs, event);
            if (event == EvtDeviceRemoved && !input) {
                heard.next();
            }
            if (!isBack) {
                plug.card.replug();
            }
            uint8_t levels = 0;
            EXPECT_TRUE(
                comesTrue([&] { return TInstantDoCtrl_WriteAny(outputs, 0, 1, &levels) == Success; }));
        }
    }
}

TEST(UnpluggedModule, OfAFusedDeviceWorksAgainWithAHandlerThatCameLate)
{
    for (const auto& [event, isBack] : kLateHandlers) {
        for (const AccessMode mode : {ModeWrite, ModeRead}) {
            SCOPED_TRACE(testing::Message() << event << isBack << mode);
            HeardEvents<DeviceEventArgs> heard;
            Rack rack({ProductKODA249, ProductKODA249});
            DaqCtrlBaseImpl* const outputs = rack.open(CtrlInstantAo);
            DaqCtrlBaseImpl* const listener = rack.open(CtrlInstantAo, mode);
            rack.slot(2).unplug();
            if (isBack) {
                rack.slot(2).replug();
            }
            heard.listen(listener, event);
            if (event == EvtDeviceRemoved) {
                heard.next();
            }
            if (!isBack) {
                rack.slot(2).replug();
            }
            Values volts(8);
            EXPECT_TRUE(comesTrue(
                [&] { return TInstantAoCtrl_WriteAny(outputs, 0, 8, nullptr, volts.data()) == Success; }));
        }
    }
}

// The input hears of the removal, and its driver of both.
TEST(UnpluggedModule, OfAFusedDeviceWorksAgainWithAClockedInputAndNoHandler)
{
    Rack rack({ProductKODA238, ProductKODA249});
    DaqCtrlBaseImpl* const input = rack.open(CtrlWaveformAi);
    DaqCtrlBaseImpl* const outputs = rack.open(CtrlInstantAo);
    ASSERT_EQ(TWaveformAiCtrl_Start(input), Success);
    rack.slot(1).unplug();
    EXPECT_TRUE(comesTrue([&] { return TDaqCtrlBase_getState(input) == Idle; }));
    rack.slot(1).replug();
    EXPECT_TRUE(comesTrue([&] { return TWaveformAiCtrl_Start(input) == Success; }));
    double volts = 1;
    EXPECT_EQ(TInstantAoCtrl_WriteAny(outputs, 0, 1, nullptr, &volts), Success);
}

// Even if it was away for microseconds, while others begin to listen.
TEST(UnpluggedModule, OfAFusedDeviceIsNotTakenForMissingAfterItsReturn)
{
    HeardEvents<DeviceEventArgs> heard;
    Rack rack({ProductKODA249, ProductKODA249});
    DaqCtrlBaseImpl* const outputs = rack.open(CtrlInstantAo);
    heard.listen(outputs, EvtDeviceRemoved);
    const std::jthread others([&, reader = rack.open(CtrlInstantAo, ModeRead)](const std::stop_token& end) {
        while (!end.stop_requested()) {
            heard.listen(reader, EvtDeviceRemoved);
            heard.stop(reader, EvtDeviceRemoved);
        }
    });
    for (int times = 0; times < 200; times++) {
        rack.slot(1).unplug();
        rack.slot(1).replug();
        double volts = 1;
        ASSERT_TRUE(
            comesTrue([&] { return TInstantAoCtrl_WriteAny(outputs, 0, 1, nullptr, &volts) == Success; }));
    }
}

TEST(UnpluggedModule, StartsItsCountersAnew)
{
    for (const uint32_t product : {ProductRV302, ProductRV325, ProductRV339BE, ProductRV862}) {
        HeardEvents<DeviceEventArgs> heard;
        Plug plug(product);
        SCOPED_TRACE(plug.card.product.name);
        DaqCtrlBaseImpl* const counter = plug.select(CtrlEventCounter);
        DaqCtrlBaseImpl* const watcher = plug.select(CtrlInstantDi);
        heard.listen(watcher, EvtDeviceRemoved);
        heard.listen(watcher, EvtDeviceReconnected);
        plug.card.module<sim::Counters>()->connect(0, {1000});
        TCntrCtrlBase_setChannelStart(counter, 0);
        for (int times = 0; times < 3; times++) {
            ASSERT_EQ(TCntrCtrlBase_setEnabled(counter, true), Success);
            EXPECT_TRUE(TCntrCtrlBase_getRunning(counter));
            plug.pass(500'000);
            uint32_t count = 0;
            EXPECT_EQ(TEventCounterCtrl_Read(counter, 1, &count), Success);
            EXPECT_EQ(count, 500u);
            plug.card.unplug();
            heard.next();
            EXPECT_FALSE(TCntrCtrlBase_getRunning(counter));
            plug.card.replug();
            heard.next();
        }
    }
}

TEST(UnpluggedModule, LetsAReaderWaitForItsNextRun)
{
    HeardEvents<DeviceEventArgs> heard;
    Plug plug(ProductRV302);
    DaqCtrlBaseImpl* const input = plug.select(CtrlWaveformAi);
    heard.listen(input, EvtDeviceRemoved);
    heard.listen(input, EvtDeviceReconnected);
    ASSERT_EQ(TWaveformAiCtrl_Start(input), Success);
    plug.card.unplug();
    heard.next();
    double value = 0;
    const auto read = [&] {
        return TWaveformAiCtrl_GetData(input, sizeof value, 1, &value, 1, nullptr, nullptr, nullptr, nullptr);
    };
    EXPECT_EQ(read(), WarningFuncStopped);
    plug.card.replug();
    heard.next();
    ASSERT_EQ(TWaveformAiCtrl_Prepare(input), Success);
    EXPECT_EQ(read(), WarningFuncTimeout);
}

} // namespace
