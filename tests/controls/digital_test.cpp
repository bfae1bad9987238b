// The instant digital controls, through the C functions, on a module of three ports.
#include <gmock/gmock.h>

#include <atomic>
#include <set>
#include <thread>

#include "sim/kernel.h"
#include "tests/support/heard_events.h"
#include "tests/support/select_fake.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr uint32_t kPorts = 3;
constexpr uint32_t kChannels = 8 * kPorts;

class Dio : public FakeModule<DaqDioModule> {
public:
    uint8_t inputs[kPorts] = {0x12, 0x34, 0x56};
    uint8_t outputs[kPorts] = {};
    std::map<EventId, ErrorCode> snapAnswers; // `Success` for those that are not here

    // The events whose snapshots are on.
    std::set<EventId> armed()
    {
        std::lock_guard lock(m_mutex);
        return m_armed;
    }

    ErrorCode DiReadPort(uint32_t start, uint32_t count, uint8_t* data) override
    {
        memcpy(data, inputs + start, count);
        return Success;
    }
    ErrorCode DoWritePort(uint32_t start, uint32_t count, uint8_t* data) override
    {
        memcpy(outputs + start, data, count);
        return Success;
    }
    ErrorCode DoReadPort(uint32_t start, uint32_t count, uint8_t* data) override
    {
        memcpy(data, outputs + start, count);
        return Success;
    }
    ErrorCode DiSnapStart(EventId event, uint32_t start, uint32_t count, uint8_t** snapshot) override
    {
        EXPECT_EQ(start, 0u);
        EXPECT_EQ(count, kPorts);
        const auto answer = snapAnswers.find(event);
        std::lock_guard lock(m_mutex);
        EXPECT_TRUE(m_armed.insert(event).second) << "armed twice";
        *snapshot = inputs;
        return answer == snapAnswers.end() ? Success : answer->second;
    }
    ErrorCode DiSnapStop(EventId event) override
    {
        std::lock_guard lock(m_mutex);
        EXPECT_EQ(m_armed.erase(event), 1u) << "not armed";
        return Success;
    }

private:
    std::mutex m_mutex;
    std::set<EventId> m_armed;
};

class DigitalControl : public testing::Test {
protected:
    DigitalControl()
    {
        m_device.modules[{DaqDio, 0}] = &m_dio;
        m_dio.set(CFG_FeatureChannelNumberMax, kChannels - 1);
    }
    ~DigitalControl() override { TDaqCtrlBase_Dispose(m_control); }

    ErrorCode select(ControlKindBit kind)
    {
        TDaqCtrlBase_Dispose(m_control);
        m_control = TDaqCtrlBase_Create(kind);
        return selectFake(m_control, m_device);
    }

    void setChannels(PropertyId id, uint8_t flag)
    {
        const std::vector<uint8_t> flags(kChannels, flag);
        m_dio.setBytes(id, flags.data(), flags.size());
    }

    template <class Object>
    static Object* item(XArray* array, int32_t index)
    {
        return static_cast<Object*>(TArray_getItem(array, index));
    }

    sim::Kernel m_kernel;
    FakeDevice m_device;
    Dio m_dio;
    DaqCtrlBaseImpl* m_control = nullptr;
};

TEST_F(DigitalControl, KnowsThePortsOfItsSide)
{
    const struct {
        uint8_t types[kPorts];
        ControlKindBit kind;
        std::vector<DioPortDir> directions; // none: the control refuses the device
        int32_t channels;
    } cases[] = {
        {{InputAndOutputPort, InputPort, InputPort}, CtrlInstantDi, {AllLinesIn, AllLinesIn, AllLinesIn}, 24},
        {{InputAndOutputPort, InputPort, InputPort}, CtrlInstantDo, {AllLinesOut}, 8},
        {{OutputPort, InputPort, InputPort}, CtrlInstantDi, {}, 0},
        {{InputPort, OutputPort, OutputPort}, CtrlInstantDo, {}, 0},
        {{ProgrammablePortB, InputAndOutputPort, InputPort},
         CtrlInstantDi,
         {LowLinesOut, HighLinesOut, AllLinesIn},
         24},
        {{ProgrammablePortB, InputAndOutputPort, InputPort}, CtrlInstantDo, {LowLinesOut, HighLinesOut}, 24},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(&row - cases);
        m_dio.setBytes(CFG_FeaturePortsType, row.types, sizeof row.types);
        if (row.types[0] == ProgrammablePortB) {
            m_dio.set(CFG_DirectionOfPorts, uint8_t(LowLinesOut), uint8_t(HighLinesOut), uint8_t(AllLinesIn));
        }
        ASSERT_EQ(select(row.kind), row.directions.empty() ? ErrorFuncNotSpted : Success);

        XArray* ports = TDioCtrlBase_getPorts(m_control);
        std::vector<DioPortDir> directions;
        for (int32_t port = 0; ports && port < TArray_getLength(ports); port++) {
            directions.push_back(TDioPort_getDirection(item<DioPortImpl>(ports, port)));
        }
        EXPECT_EQ(directions, row.directions);
        EXPECT_EQ(TDioFeatures_getChannelCountMax(TDioCtrlBase_getFeatures(m_control)), row.channels);
    }
}

TEST_F(DigitalControl, ChangesOnlyWhatAPortHas)
{
    ASSERT_EQ(select(CtrlInstantDo), Success);
    auto* port = item<DioPortImpl>(TDioCtrlBase_getPorts(m_control), 1);
    EXPECT_EQ(TDioPort_setDirection(port, AllLinesIn), ErrorPropReadOnly);
    EXPECT_EQ(TDioPort_setDiInversePort(port, 1), ErrorFuncNotSpted);

    m_dio.set(CFG_FeaturePortsType, uint8_t(ProgrammablePort), uint8_t(ProgrammablePort),
              uint8_t(ProgrammablePort));
    m_dio.set(CFG_DirectionOfPorts, uint8_t(AllLinesOut), uint8_t(AllLinesOut), uint8_t(AllLinesOut));
    EXPECT_EQ(TDioPort_setDirection(port, AllLinesIn), Success);
    EXPECT_THAT(m_dio.writes().back().value, ElementsAre(0xFF, 0, 0xFF));
}

TEST_F(DigitalControl, ReadsAndWritesBits)
{
    uint8_t value = 0;
    ASSERT_EQ(select(CtrlInstantDi), Success);
    EXPECT_EQ(TInstantDiCtrl_ReadBit(m_control, 1, 4, &value), Success);
    EXPECT_EQ(value, 1);
    EXPECT_EQ(TInstantDiCtrl_ReadBit(m_control, 1, 8, &value), WarningParamOutOfRange);
    EXPECT_EQ(value, 0);

    ASSERT_EQ(select(CtrlInstantDo), Success);
    EXPECT_EQ(TInstantDoCtrl_WriteBit(m_control, 2, 7, 1), Success);
    EXPECT_EQ(TInstantDoCtrl_WriteBit(m_control, 2, 8, 1), ErrorParamOutOfRange);
    EXPECT_THAT(m_dio.outputs, ElementsAre(0, 0, 0x80));
    EXPECT_EQ(TInstantDoCtrl_ReadBit(m_control, 2, 15, &value), WarningParamOutOfRange);
    EXPECT_EQ(value, 1);

    TDaqCtrlBase_Cleanup(m_control);
    EXPECT_EQ(TInstantDoCtrl_WriteBit(m_control, 2, 7, 1), ErrorFuncNotSpted);
}

TEST_F(DigitalControl, ChangesTheMaskOfOnePort)
{
    setChannels(CFG_FeatureDiCosintOfChannels, 1);
    setChannels(CFG_DiCosintEnabledChannels, 1);
    m_dio.set(CFG_DiDataMaskOfPorts, uint8_t(0xFF), uint8_t(0x0F), uint8_t(0xFF));
    ASSERT_EQ(select(CtrlInstantDi), Success);
    XArray* ports = TInstantDiCtrl_getDiCosintPorts(m_control);
    ASSERT_EQ(TArray_getLength(ports), int32_t(kPorts));
    auto* port = item<DiCosintPortImpl>(ports, 1);

    EXPECT_EQ(TDiCosintPort_setMask(port, 0x0C), Success);
    EXPECT_EQ(TDiCosintPort_setMask(port, 0xF9), WarningPropValueConflict); // lacks four of the lines
    EXPECT_EQ(TDiCosintPort_getMask(port), 0x09);
    EXPECT_EQ(TDiCosintPort_getMask(item<DiCosintPortImpl>(ports, 0)), 0xFF);
    EXPECT_EQ(m_dio.writes().back().value.size(), 256u);

    m_dio.refuseRead(CFG_DiCosintEnabledChannels, ErrorDeviceIoTimeOut);
    EXPECT_EQ(TDiCosintPort_setMask(port, 0), ErrorDeviceIoTimeOut);
    EXPECT_EQ(m_dio.writes().size(), 2u);
}

// ---------------------------------------------------------------------------------------------
// Interrupts

class DigitalInterrupts : public DigitalControl {
protected:
    static constexpr auto kChannel10 = EventId(EvtDiInterrupt + 10);
    static constexpr auto kChange1 = EventId(EvtDiStatusChange + 1);
    static constexpr auto kPattern2 = EventId(EvtDiPatternMatch + 2);

    DigitalInterrupts()
    {
        for (PropertyId id :
             {CFG_FeatureDiintOfChannels, CFG_FeatureDiCosintOfChannels, CFG_FeatureDiPmintOfChannels}) {
            setChannels(id, 1);
        }
        setChannels(CFG_DiCosintEnabledChannels, 0);
        setChannels(CFG_DiPmintEnabledChannels, 0);
        for (EventId event : {kChannel10, kChange1, kPattern2}) {
            m_dio.addEvent(event);
        }
        EXPECT_EQ(select(CtrlInstantDi), Success);
        enable(10);
        TDiCosintPort_setMask(item<DiCosintPortImpl>(TInstantDiCtrl_getDiCosintPorts(m_control), 1), 1);
        TDiPmintPort_setMask(item<DiPmintPortImpl>(TInstantDiCtrl_getDiPmintPorts(m_control), 2), 1);
    }
    ~DigitalInterrupts() override
    {
        TDaqCtrlBase_Cleanup(m_control);
        EXPECT_THAT(m_dio.armed(), IsEmpty());
    }

    void enable(int32_t channel)
    {
        TDiintChannel_setEnabled(item<DiintChannelImpl>(TInstantDiCtrl_getDiintChannels(m_control), channel),
                                 1);
    }

    HeardEvents<DiSnapEventArgs> m_heard;
};

TEST_F(DigitalInterrupts, BringASnapshotOfThePorts)
{
    const struct {
        EventId handler;
        EventId event;
        int32_t source;
    } cases[] = {
        {EvtDiInterrupt, kChannel10, 10},
        {EvtDiStatusChange, kChange1, 1},
        {EvtDiPatternMatch, kPattern2, 2},
    };
    for (const auto& row : cases) {
        m_heard.listen(m_control, row.handler);
    }
    ASSERT_EQ(TInstantDiCtrl_SnapStart(m_control), Success);
    ASSERT_EQ(TInstantDiCtrl_SnapStart(m_control), Success);
    EXPECT_THAT(m_dio.armed(), ElementsAre(kChannel10, kChange1, kPattern2));
    for (const auto& row : cases) {
        m_dio.signal(row.event);
        const DiSnapEventArgs heard = m_heard.next();
        EXPECT_EQ(heard.Id, row.event);
        EXPECT_EQ(heard.SourceNumber, row.source);
        EXPECT_EQ(heard.Length, int32_t(kPorts));
        EXPECT_EQ(memcmp(heard.Data, m_dio.inputs, kPorts), 0);
    }
    EXPECT_EQ(TInstantDiCtrl_SnapStop(m_control), Success);
    EXPECT_THAT(m_dio.armed(), IsEmpty());
    EXPECT_EQ(m_dio.clears().size(), 6u); // when each was armed, and after its handler
}

TEST_F(DigitalInterrupts, ThatCannotBeArmedLeaveNothingBehind)
{
    enable(11); // has no event object
    m_dio.snapAnswers[kChange1] = WarningParamOutOfRange;
    EXPECT_EQ(TInstantDiCtrl_SnapStart(m_control), WarningParamOutOfRange);
    EXPECT_THAT(m_dio.armed(), ElementsAre(kChannel10, kPattern2));
    m_dio.snapAnswers.clear();
    EXPECT_EQ(TInstantDiCtrl_SnapStart(m_control), ErrorEventNotSpted);
    EXPECT_THAT(m_dio.armed(), ElementsAre(kChannel10, kChange1, kPattern2));
}

// Handlers disarm and arm while the program does the same and lets go of the device. Nothing waits for ever,
// and nothing stays armed.
TEST_F(DigitalInterrupts, CanBeSwitchedByHandlersAndProgramAtOnce)
{
    constexpr int kLives = 200;
    std::atomic<int> calls = 0;
    TDaqCtrlBase_addEventHandler(
        m_control, EvtDiInterrupt,
        [](void* sender, void*, void* calls) {
            ++*static_cast<std::atomic<int>*>(calls);
            TInstantDiCtrl_SnapStop(static_cast<DaqCtrlBaseImpl*>(sender));
            TInstantDiCtrl_SnapStart(static_cast<DaqCtrlBaseImpl*>(sender));
        },
        &calls);
    std::atomic<bool> done = false;
    std::thread device([&] {
        while (!done) {
            m_dio.signal(kChannel10);
            std::this_thread::yield();
        }
    });
    for (int life = 0; life < kLives; life++) {
        const int before = calls;
        enable(10);
        TInstantDiCtrl_SnapStart(m_control);
        while (calls == before) {
            std::this_thread::yield();
        }
        if (life % 2) {
            TInstantDiCtrl_SnapStop(m_control);
        }
        TDaqCtrlBase_Cleanup(m_control);
        ASSERT_THAT(m_dio.armed(), IsEmpty());
        ASSERT_EQ(selectFake(m_control, m_device), Success);
    }
    done = true;
    device.join();
}

} // namespace
