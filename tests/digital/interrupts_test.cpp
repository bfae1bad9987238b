// Edges, changes and patterns on the simulated lines as a program's handlers hear them, on every product.
#include <set>

#include "kvx_functions.h"
#include "tests/digital/bench.h"
#include "tests/support/heard_events.h"
#include "tests/support/plug_in.h"
#include "tests/support/properties.h"

namespace {

// A control for inputs, the levels that the test puts on them, and what its handlers hear.
class Listener {
public:
    explicit Listener(Bench& bench, AccessMode mode = ModeWrite)
        : inputs(mode == ModeRead ? bench.open(CtrlInstantDi, mode) : bench.openTurned(CtrlInstantDi, mode))
        , m_bench(bench)
    {
        if (inputs) {
            m_levels.resize(size_t(TDioCtrlBase_getPortCount(inputs)));
            for (const EventId family : {EvtDiInterrupt, EvtDiStatusChange, EvtDiPatternMatch}) {
                m_heard.listen(inputs, family);
            }
        }
    }
    ~Listener() { m_bench.close(); }

    void drive(uint32_t port, uint8_t levels)
    {
        m_levels.at(port) = levels & m_bench.lines().model().inputs.lines;
        m_bench.lines().connect(port, levels);
    }

    void flip(uint32_t channel) { drive(channel / 8, uint8_t(m_levels.at(channel / 8) ^ 1 << channel % 8)); }

    // The one event since the last call, with the levels as they are now.
    void expectEvent(EventId family, int32_t source)
    {
        const std::vector<DiSnapEventArgs> heard = m_heard.take(1);
        ASSERT_EQ(heard.size(), 1u) << "event " << family + source;
        EXPECT_EQ(heard[0].Id, family + source);
        EXPECT_EQ(heard[0].SourceNumber, source);
        EXPECT_EQ(Bytes(heard[0].Data, heard[0].Data + heard[0].Length), m_levels);
    }

    // Whether the card raises the event at `change`. No handler may be listening.
    bool raises(EventId event, const std::function<void()>& change) const
    {
        EventStatus status = {};
        EXPECT_EQ(moduleOf(inputs).EventClearFlag(event, status), Success);
        change();
        EXPECT_EQ(moduleOf(inputs).EventGetStatus(event, status), Success);
        return status.General.lParam != 0;
    }

    template <class Object>
    std::vector<Object*> all(XArray* (*array)(DaqCtrlBaseImpl*)) const
    {
        return objectsOf<Object>(inputs ? array(inputs) : nullptr);
    }

    DaqCtrlBaseImpl* const inputs;

private:
    Bench& m_bench;
    Bytes m_levels;
    HeardEvents<DiSnapEventArgs> m_heard;
};

void forEachWithInterrupts(const std::function<void(Bench&)>& check)
{
    forEachProduct([&](Bench& bench) {
        const bool hasInputs = bench.openTurned(CtrlInstantDi);
        bench.close();
        if (hasInputs && bench.hasInterrupts()) {
            check(bench);
        }
    });
}

TEST(DigitalInterrupts, OfEveryChannelReachTheHandler)
{
    forEachProduct([](Bench& bench) {
        Listener listener(bench);
        const auto channels = listener.all<DiintChannelImpl>(TInstantDiCtrl_getDiintChannels);
        ASSERT_EQ(channels.empty(), !listener.inputs || !bench.hasInterrupts());
        for (DiintChannelImpl* channel : channels) {
            ASSERT_EQ(TDiintChannel_setEnabled(channel, true), Success);
        }
        if (!channels.empty()) {
            ASSERT_EQ(TInstantDiCtrl_SnapStart(listener.inputs), Success);
        }
        for (DiintChannelImpl* channel : channels) { // they start with the rising edge
            listener.flip(uint32_t(TDiintChannel_getChannel(channel)));
            listener.expectEvent(EvtDiInterrupt, TDiintChannel_getChannel(channel));
        }
    });
}

TEST(DigitalInterrupts, ComeAtTheEdgesOfTheFeatures)
{
    forEachWithInterrupts([](Bench& bench) {
        Listener listener(bench);
        DiintChannelImpl* const channel =
            listener.all<DiintChannelImpl>(TInstantDiCtrl_getDiintChannels).back();
        const auto number = uint32_t(TDiintChannel_getChannel(channel));
        const auto offered = valuesOf<ActiveSignal>(
            TDioFeatures_getDiintTriggerEdges(TDioCtrlBase_getFeatures(listener.inputs)));
        for (const ActiveSignal edges : {FallingEdge, ActiveNone, BothEdge, RisingEdge, HighLevel}) {
            SCOPED_TRACE(edges);
            if (std::ranges::count(offered, edges) == 0) {
                EXPECT_EQ(TDiintChannel_setTrigEdge(channel, edges), ErrorPropValueNotSpted);
                continue;
            }
            ASSERT_EQ(TDiintChannel_setTrigEdge(channel, edges), Success);
            EXPECT_EQ(TDiintChannel_getTrigEdge(channel), edges);
            for (const ActiveSignal edge : {RisingEdge, FallingEdge}) {
                EXPECT_EQ(listener.raises(EventId(EvtDiInterrupt + number), [&] { listener.flip(number); }),
                          (edges & edge) != 0);
            }
        }
    });
}

TEST(DigitalInterrupts, OfChangesReachTheHandler)
{
    forEachProduct([](Bench& bench) {
        Listener listener(bench);
        const auto ports = listener.all<DiCosintPortImpl>(TInstantDiCtrl_getDiCosintPorts);
        ASSERT_EQ(ports.size(), bench.lines().model().changeMasks.size);
        for (DiCosintPortImpl* port : ports) {
            const auto number = uint32_t(TDiCosintPort_getPort(port));
            ASSERT_EQ(TDiCosintPort_setMask(port, 0x42), Success);
            EXPECT_EQ(TDiCosintPort_getMask(port), 0x42);
            EXPECT_FALSE(
                listener.raises(EventId(EvtDiStatusChange + number), [&] { listener.drive(number, 0x81); }));
            ASSERT_EQ(TInstantDiCtrl_SnapStart(listener.inputs), Success);
            for (const int levels : {0xC1, 0xC3, 0x83}) {
                listener.drive(number, uint8_t(levels));
                listener.expectEvent(EvtDiStatusChange, int32_t(number));
            }
        }
    });
}

TEST(DigitalInterrupts, OfPatternsReachTheHandler)
{
    forEachProduct([](Bench& bench) {
        Listener listener(bench);
        const auto ports = listener.all<DiPmintPortImpl>(TInstantDiCtrl_getDiPmintPorts);
        ASSERT_EQ(ports.size(), bench.lines().model().patternMasks.size);
        for (DiPmintPortImpl* port : ports) {
            const auto number = uint32_t(TDiPmintPort_getPort(port));
            const auto offered =
                valuesOf<uint8_t>(TDioFeatures_getDiPmintOfPorts(TDioCtrlBase_getFeatures(listener.inputs)));
            ASSERT_GT(offered.size(), number);
            EXPECT_EQ(offered[number] & 0x0E, 0x0E);
            ASSERT_EQ(TDiPmintPort_setMask(port, 0x0E), Success);
            ASSERT_EQ(TDiPmintPort_setPattern(port, 0x0A), Success);
            EXPECT_EQ(TDiPmintPort_getMask(port), 0x0E);
            EXPECT_EQ(TDiPmintPort_getPattern(port), 0x0A);
            EXPECT_FALSE(
                listener.raises(EventId(EvtDiPatternMatch + number), [&] { listener.drive(number, 0x0E); }));
            ASSERT_EQ(TInstantDiCtrl_SnapStart(listener.inputs), Success);
            listener.drive(number, 0x9B);
            listener.expectEvent(EvtDiPatternMatch, int32_t(number));
        }
    });
}

TEST(DigitalInterrupts, OfTheFeaturesAllTakeSnapshots)
{
    forEachWithInterrupts([](Bench& bench) {
        DaqCtrlBaseImpl* const inputs = bench.open(CtrlInstantDi);
        std::set<uint8_t*> records;
        for (const EventId event :
             valuesOf<EventId>(TDioFeatures_getDiSnapEventSources(TDioCtrlBase_getFeatures(inputs)))) {
            uint8_t* record = nullptr;
            EXPECT_EQ(moduleOf(inputs).DiSnapStart(event, 0, 1, &record), Success) << event;
            EXPECT_TRUE(records.insert(record).second) << event;
        }
        EXPECT_FALSE(records.empty());
    });
}

TEST(DigitalInterrupts, OfTheTimeBetweenStopAndStartAreNotHeard)
{
    Bench bench(ProductKL247B);
    Listener listener(bench);
    const auto channels = listener.all<DiintChannelImpl>(TInstantDiCtrl_getDiintChannels);
    for (DiintChannelImpl* channel : channels) {
        ASSERT_EQ(TDiintChannel_setEnabled(channel, true), Success);
    }
    ASSERT_EQ(TInstantDiCtrl_SnapStart(listener.inputs), Success);
    ASSERT_EQ(TInstantDiCtrl_SnapStop(listener.inputs), Success);
    listener.flip(0);
    ASSERT_EQ(TInstantDiCtrl_SnapStart(listener.inputs), Success);
    for (uint32_t channel = 1; channel < channels.size(); channel++) {
        listener.flip(channel);
        listener.expectEvent(EvtDiInterrupt, int32_t(channel));
    }
}

TEST(DigitalInterrupts, KeepTheirSnapshotsWhenAnotherControlStops)
{
    for (const AccessMode mode : {ModeWrite, ModeRead}) {
        Bench bench(ProductKL247B);
        Listener listener(bench, mode);
        DaqCtrlBaseImpl* const other = bench.open(CtrlInstantDi);
        for (DaqCtrlBaseImpl* const control : {other, listener.inputs}) {
            const auto channels = objectsOf<DiintChannelImpl>(TInstantDiCtrl_getDiintChannels(control));
            ASSERT_EQ(TDiintChannel_setEnabled(channels.at(3), true), Success);
            ASSERT_EQ(TInstantDiCtrl_SnapStart(control), Success);
        }
        ASSERT_EQ(TInstantDiCtrl_SnapStop(other), Success);
        listener.flip(3);
        listener.expectEvent(EvtDiInterrupt, 3);
    }
}

// Nobody clears the event's flag there: it must come again all the same.
TEST(DigitalInterrupts, ReachAProgramThatOnlyReads)
{
    for (const uint32_t product : {ProductKX679, ProductKL247B, ProductKX459B, ProductKODA161}) {
        Bench bench(product);
        SCOPED_TRACE(bench.card.product.name);
        const OpenDevice owner(bench.card, ModeWriteShared);
        DaqDioModule& settings = *owner.module<DaqDioModule>();
        ASSERT_EQ(writeProperty(settings, CFG_DiPmintEnabledChannels, std::array<uint8_t, 96>{1, 1}),
                  Success);
        ASSERT_EQ(writeProperty(settings, CFG_DiPmintValueOfPorts, std::array<uint8_t, 12>{0x02}), Success);

        Listener listener(bench, ModeRead);
        ASSERT_EQ(moduleOf(listener.inputs).getMode(), ModeRead);
        ASSERT_EQ(TInstantDiCtrl_SnapStart(listener.inputs), Success);
        for (const int levels : {0x12, 0x22}) {
            listener.drive(0, 0);
            listener.drive(0, uint8_t(levels));
            listener.expectEvent(EvtDiPatternMatch, 0);
        }
    }
}

TEST(DigitalInterrupts, OfChannelsReachAControlThatOnlyReads)
{
    forEachWithInterrupts([](Bench& bench) {
        Listener listener(bench, ModeRead);
        DiintChannelImpl* const channel =
            listener.all<DiintChannelImpl>(TInstantDiCtrl_getDiintChannels).back();
        EXPECT_EQ(TDiintChannel_setTrigEdge(channel, FallingEdge), ErrorPrivilegeNotHeld);
        ASSERT_EQ(TDiintChannel_setEnabled(channel, true), Success);
        if (std::string(bench.card.product.name).starts_with("RV-")) {
            EXPECT_EQ(TInstantDiCtrl_SnapStart(listener.inputs), ErrorPrivilegeNotHeld);
            return;
        }
        ASSERT_EQ(TInstantDiCtrl_SnapStart(listener.inputs), Success);
        const int32_t number = TDiintChannel_getChannel(channel);
        for (int pulse = 0; pulse < 2; pulse++) {
            listener.flip(uint32_t(number));
            listener.expectEvent(EvtDiInterrupt, number);
            listener.flip(uint32_t(number));
        }
    });
}

// Through the flat functions
TEST(DigitalInterrupts, OfChannelsReachAProgramThatOnlyReadsACard)
{
    forEachWithInterrupts([](Bench& bench) {
        if (bench.isUsbModule()) {
            return;
        }
        void* device = nullptr;
        void* module = nullptr;
        HANDLE edge = nullptr;
        uint8_t* snapshot = nullptr;
        ASSERT_EQ(KvxDeviceOpen(bench.card.number, ModeRead, &device), Success);
        ASSERT_EQ(KvxDeviceGetModuleHandle(device, DaqDio, 0, &module), Success);
        ASSERT_EQ(KvxEventGetHandle(module, EvtDiintChannel000, &edge), Success);
        ASSERT_EQ(KvxDiSnapStart(module, EvtDiintChannel000, 0, 1, &snapshot), Success);
        bench.lines().connect(0, 0x01);
        EXPECT_EQ(WaitForMultipleObjects(1, &edge, 0, 0), 0u);
        EXPECT_EQ(*snapshot, 0x01);
        EXPECT_EQ(KvxEventClearFlag(module, EvtDiintChannel000, 0, 0), Success);
        EXPECT_EQ(KvxDeviceClose(device), Success);
    });
}

TEST(DigitalInterrupts, OfChannelsReachAModuleThatOnlyReadsAlsoAfterAReplug)
{
    Bench bench(ProductKODA161);
    const OpenDevice reader(bench.card, ModeRead);
    DaqDioModule& module = *reader.module<DaqDioModule>();
    HANDLE edge = nullptr;
    uint8_t* snapshot = nullptr;
    ASSERT_EQ(module.EventGetHandle(EvtDiintChannel009, edge), Success);
    ASSERT_EQ(module.DiSnapStart(EvtDiintChannel009, 1, 1, &snapshot), Success);
    for (const int levels : {0x12, 0x22}) {
        bench.lines().connect(1, 0);
        bench.lines().connect(1, uint8_t(levels));
        EXPECT_EQ(WaitForMultipleObjects(1, &edge, 0, 0), 0u);
        EXPECT_EQ(*snapshot, levels);

        bench.card.unplug();
        ASSERT_EQ(reader->OnDeviceStateChanged(kDeviceRemoved), Success);
        bench.card.replug();
        ASSERT_EQ(reader->OnDeviceStateChanged(kDevicePresent), Success);
    }
}

// What a program can read of all settings.
std::map<PropertyId, Bytes> settingsOf(DaqModule& module)
{
    std::map<PropertyId, Bytes> settings;
    for (const PropertyId id :
         {CFG_DirectionOfPorts, CFG_NoiseFilterOverallBlockTime, CFG_NoiseFilterEnabledChannels,
          CFG_DiintTriggerEdgeOfChannels, CFG_DiintGateEnabledChannels, CFG_DiPmintEnabledChannels,
          CFG_DiPmintValueOfPorts, CFG_DiInversePorts, CFG_DoCircuitTypeOfPorts}) {
        if (askForSize(module, id) == Success) {
            settings[id] = readList<uint8_t>(module, id);
        }
    }
    return settings;
}

void changeAllSettings(DaqModule& module)
{
    const auto before = settingsOf(module);
    for (auto [id, value] : before) {
        if (id == CFG_NoiseFilterOverallBlockTime) {
            EXPECT_EQ(writeProperty(module, id, 1.0), Success);
            continue;
        }
        const bool takesTwo = id == CFG_DiintTriggerEdgeOfChannels || id == CFG_DoCircuitTypeOfPorts;
        value.at(id == CFG_DirectionOfPorts ? 1 : value.size() - 1) = id == CFG_DirectionOfPorts ? AllLinesOut
                                                                      : takesTwo                 ? 2
                                                                                                 : 1;
        auto size = uint32_t(value.size());
        EXPECT_EQ(module.PropAccess(id, size, value.data(), 0), Success) << id;
    }
    for (const auto& [id, value] : settingsOf(module)) {
        EXPECT_NE(value, before.at(id)) << id;
    }
}

TEST(DigitalInterrupts, AndSettingsSurviveAReplug)
{
    forEachProduct([](Bench& bench) {
        HeardEvents<DeviceEventArgs> plugs;
        Listener listener(bench);
        if (!bench.isUsbModule() || !listener.inputs) {
            return;
        }
        DaqDioModule& module = moduleOf(listener.inputs);
        changeAllSettings(module);
        const auto settings = settingsOf(module);
        const auto channels = listener.all<DiintChannelImpl>(TInstantDiCtrl_getDiintChannels);
        if (bench.hasInterrupts()) {
            ASSERT_EQ(TDiintChannel_setEnabled(channels.at(0), true), Success);
            ASSERT_EQ(TInstantDiCtrl_SnapStart(listener.inputs), Success);
        }
        plugs.listen(listener.inputs, EvtDeviceRemoved);
        plugs.listen(listener.inputs, EvtDeviceReconnected);

        bench.card.unplug();
        ASSERT_EQ(plugs.take(1).size(), 1u);
        uint8_t levels = 0;
        EXPECT_EQ(TInstantDiCtrl_ReadAny(listener.inputs, 0, 1, &levels), ErrorDeviceIoTimeOut);
        EXPECT_EQ(settingsOf(module), settings);
        bench.card.replug();
        ASSERT_EQ(plugs.take(1).size(), 1u);
        EXPECT_EQ(settingsOf(module), settings);

        if (bench.hasInterrupts()) {
            const int32_t channel = TDiintChannel_getChannel(channels.at(0));
            ASSERT_EQ(writeProperty(module, CFG_DiInversePorts, std::array<uint8_t, 6>{}), Success);
            listener.flip(uint32_t(channel));
            listener.expectEvent(EvtDiInterrupt, channel);
        }
    });
}

} // namespace
