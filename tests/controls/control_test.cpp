// What all controls share: binding to a device, state, setters' rules, events.
#include "cscl/base/daq_ctrl_base.h"

#include <gmock/gmock.h>

#include <future>

#include "cscl/base/sub_object.h"
#include "kvx_functions.h"
#include "sim/kernel.h"
#include "tests/support/select_fake.h"

using testing::ElementsAre;

namespace {

class Ai : public FakeModule<DaqAiModule> {
public:
    std::function<void()> afterAccess = [] {};

    ErrorCode ReadSamples(uint32_t, uint32_t, void*, double*) override { return Success; }
    ErrorCode PropAccess(PropertyId id, uint32_t& size, void* buffer, uint32_t flags) override
    {
        const ErrorCode result = FakeModule::PropAccess(id, size, buffer, flags);
        afterAccess();
        return result;
    }
};

class Control : public DaqCtrlBaseImpl {
public:
    using DaqCtrlBaseImpl::DaqCtrlBaseImpl;
    using DaqCtrlBaseImpl::m_state;

    bool IsValidEvent(EventId) override { return true; }
    void OnKernEvent(EventId event) override
    {
        BfdAiEventArgs args{event, 0, 0, 0};
        fire(event, &args);
        getState(); // the handler may have disposed of the control
    }
};

class ControlTest : public testing::Test {
protected:
    ControlTest()
    {
        m_device.modules[{DaqAi, 0}] = &m_ai;
        m_ai.set(CFG_FeatureConvertClockSources, SignalInternalClock);
    }
    ~ControlTest() override { TDaqCtrlBase_Dispose(m_control); }

    sim::Kernel m_kernel;
    FakeDevice m_device;
    Ai m_ai;
    Control* m_control = new Control(*findControlKind(CtrlBufferedAi));
};

TEST_F(ControlTest, ListsTheDevicesBesideOneThatCannotBeRead)
{
    ASSERT_EQ(selectFake(m_control, m_device), Success);
    m_kernel.plugIn(ProductKX679);
    m_ai.refuseRead(CFG_FeatureConvertClockSources, ErrorConfigDataLost);
    XArray* const devices = TDaqCtrlBase_getSupportedDevices(m_control);
    EXPECT_EQ(TArray_getLength(devices), 1);
    TArray_Dispose(devices);
}

TEST_F(ControlTest, WorksOnDummiesUntilItHasADevice)
{
    DeviceInformation selection;
    TDaqCtrlBase_getSelectedDevice(m_control, &selection);
    EXPECT_EQ(selection.DeviceNumber, -1);
    EXPECT_EQ(selection.DeviceMode, ModeRead);
    EXPECT_STREQ(selection.Description, L"No Device");
    EXPECT_EQ(TDaqCtrlBase_getState(m_control), Uninited);

    ASSERT_EQ(selectFake(m_control, m_device), Success);
    EXPECT_EQ(TDaqCtrlBase_getState(m_control), Idle);
    EXPECT_EQ(TDaqCtrlBase_getModule(m_control), &m_ai);

    TDaqCtrlBase_Cleanup(m_control);
    EXPECT_EQ(TDaqCtrlBase_getState(m_control), Uninited);
    EXPECT_NE(TDaqCtrlBase_getModule(m_control), &m_ai);
}

TEST_F(ControlTest, RefusesAModuleThatDoesNotSuit)
{
    EXPECT_EQ(selectFake(m_control, m_device, 1), ErrorFuncNotSpted);
    m_ai.remove(CFG_FeatureConvertClockSources);
    EXPECT_EQ(selectFake(m_control, m_device), ErrorFuncNotSpted);
    EXPECT_FALSE(m_control->device().isBound());
}

TEST_F(ControlTest, TestsARulesConditionsBeforeItWrites)
{
    const SubObject object{m_control, 1};
    const auto set = [&](int rules) { return object.setElement(CFG_VrgTypeOfChannels, V_0To5, rules); };
    m_ai.set(CFG_VrgTypeOfChannels, V_0To10, V_0To10, V_0To10);
    EXPECT_EQ(set(WhenSelected), ErrorPrivilegeNotHeld);
    EXPECT_EQ(set(0), ErrorParamOutOfRange);

    ASSERT_EQ(selectFake(m_control, m_device), Success);
    m_control->m_state = Running;
    EXPECT_EQ(set(WhenNotRunning), ErrorFuncBusy);
    EXPECT_TRUE(m_ai.writes().empty());

    EXPECT_EQ(set(ThenNotify), Success);
    EXPECT_EQ(m_control->getState(), Running);
    m_control->m_state = Prepared;
    EXPECT_EQ(set(ThenNotify), Success);
    EXPECT_EQ(m_control->getState(), Idle);
    EXPECT_EQ(m_ai.writes().size(), 1u); // the value was there already
    EXPECT_EQ(set(EvenIfEqual), Success);
    EXPECT_EQ(m_ai.writes().size(), 2u);

    m_device.mode = m_ai.mode = ModeRead;
    EXPECT_EQ(set(WhenSelected), ErrorPrivilegeNotHeld);
    EXPECT_EQ(set(0), Success);
    EXPECT_EQ(set(EvenIfEqual), ErrorPrivilegeNotHeld);
}

TEST_F(ControlTest, ChangesOneElementOfAnyList)
{
    ASSERT_EQ(selectFake(m_control, m_device), Success);
    for (uint32_t length : {1u, 16u, 1000u}) {
        const std::vector<double> limits(length, 2.5);
        m_ai.setBytes(CFG_FilterCutoffFreqOfChannels, limits.data(), length * sizeof limits[0]);
        const SubObject last{m_control, length - 1};
        EXPECT_EQ(last.setElement(CFG_FilterCutoffFreqOfChannels, 4.5), Success);
        EXPECT_EQ(last.element<double>(CFG_FilterCutoffFreqOfChannels), 4.5);
        EXPECT_EQ(m_ai.writes().back().value.size(), length * sizeof limits[0]);
        const SubObject beyond{m_control, length};
        EXPECT_EQ(beyond.setElement(CFG_FilterCutoffFreqOfChannels, 4.5), ErrorParamOutOfRange);
        EXPECT_EQ(beyond.element<double>(CFG_FilterCutoffFreqOfChannels, -1), -1);
    }
}

TEST_F(ControlTest, KeepsAListThatAnotherThreadWritesMeanwhile)
{
    ASSERT_EQ(selectFake(m_control, m_device), Success);
    m_ai.set(CFG_VrgTypeOfChannels, V_0To5, V_0To5);
    std::future<ErrorCode> program;
    bool hasBegun = false;
    m_ai.afterAccess = [&] {
        if (!std::exchange(hasBegun, true)) { // the control has just read the list
            program = std::async(std::launch::async, [this] {
                ValueRange ranges[] = {V_0To10, V_0To10};
                return KvxPropertyWrite(&m_ai, CFG_VrgTypeOfChannels, sizeof ranges, ranges, 0);
            });
            program.wait_for(std::chrono::milliseconds(50));
        }
    };
    const SubObject second{m_control, 1};
    EXPECT_EQ(second.setElement(CFG_VrgTypeOfChannels, V_Neg5To5), Success);
    EXPECT_EQ(program.get(), Success);
    EXPECT_EQ(m_ai.get<ValueRange>(CFG_VrgTypeOfChannels), V_0To10);
}

TEST_F(ControlTest, HearsEventsWhoseHandlerCameFirst)
{
    static std::promise<EventId> heard;
    m_ai.addEvent(EvtBufferedAiDataReady);
    TDaqCtrlBase_addEventHandler(
        m_control, EvtBufferedAiDataReady,
        [](void*, void* args, void*) { heard.set_value(static_cast<BfdAiEventArgs*>(args)->Id); }, nullptr);
    ASSERT_EQ(selectFake(m_control, m_device), Success);

    m_ai.signal(EvtBufferedAiDataReady);
    EXPECT_EQ(heard.get_future().get(), EvtBufferedAiDataReady);
}

TEST_F(ControlTest, CanBeDisposedOfByItsHandler)
{
    std::promise<void> disposed;
    m_ai.addEvent(EvtBufferedAiStopped);
    ASSERT_EQ(selectFake(m_control, m_device), Success);
    TDaqCtrlBase_addEventHandler(
        m_control, EvtBufferedAiStopped,
        [](void* sender, void*, void* user) {
            TDaqCtrlBase_Dispose(static_cast<DaqCtrlBaseImpl*>(sender));
            static_cast<std::promise<void>*>(user)->set_value();
        },
        &disposed);

    m_ai.signal(EvtBufferedAiStopped);
    disposed.get_future().get();
    m_control = nullptr;
}

} // namespace
