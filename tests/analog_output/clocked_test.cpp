// Clocked output from a program's side: each sample reaches its terminal once and in order.
#include <future>
#include <thread>

#include "kvx_functions.h"
#include "tests/analog_output/outputs.h"
#include "tests/support/handler.h"
#include "tests/support/heard_events.h"

namespace {

constexpr uint32_t kChannels = 2; // the card's last ones
constexpr uint32_t kScans = 12;   // of the ring
constexpr uint32_t kSection = 5;  // scans; refills cross the ring's end

// No two samples near each other are alike.
double sampleAt(uint32_t index)
{
    return index * 37 % 101 / 101.0 * 1.8 - 0.9;
}

struct Played {
    uint32_t channel;
    double value;
};

void expectPlayed(const OutputCard& outputs, const std::vector<Played>& played, uint32_t scans)
{
    ASSERT_EQ(played.size(), scans * kChannels);
    for (uint32_t i = 0; i < played.size(); i++) {
        ASSERT_EQ(played[i].channel, outputs.channels - kChannels + i % kChannels) << "sample " << i;
        ASSERT_TRUE(outputs.isNear(played[i].channel, played[i].value, sampleAt(i))) << "sample " << i;
    }
}

// Of a blocking run, unless that fails.
void awaitStart(const sim::ClockedOutput& clocked, const std::future<ErrorCode>& run)
{
    while (!clocked.isRunning() && run.wait_for(std::chrono::milliseconds(1)) != std::future_status::ready) {
    }
}

// What handlers use must outlast the control.
struct Record {
    std::vector<Played> played;
    HeardEvents<BfdAoEventArgs> heard;
    uint32_t written = 0; // samples
};

struct Player : Record, OutputControl {
    explicit Player(uint32_t product)
        : OutputControl(product, CtrlBufferedAo)
    {
        setRanges(V_Neg10To10);
        TAoChannel_setValueRange(channel(channels - 1), product == ProductRV862 ? V_Neg1To1 : V_Neg5To5);
        ScanChannelImpl* const scan = TBufferedAoCtrl_getScanChannel(control);
        EXPECT_EQ(TScanChannel_setChannelStart(scan, int32_t(channels - kChannels)), Success);
        EXPECT_EQ(TScanChannel_setChannelCount(scan, kChannels), Success);
        TScanChannel_setSamples(scan, kScans);
        TScanChannel_setIntervalCount(scan, kSection);
        terminals.watch([this](uint32_t channel, double value) { played.push_back({channel, value}); });
    }

    void feed(uint32_t samples)
    {
        std::vector<double> values(samples);
        std::ranges::generate(values, [this] { return sampleAt(written++); });
        EXPECT_EQ(TBufferedAoCtrl_SetData(control, sizeof(double), int32_t(samples), values.data()), Success);
    }

    void start(bool streaming)
    {
        TBufferedAoCtrl_setStreaming(control, streaming);
        feed(kScans * kChannels);
        EXPECT_EQ(TBufferedAoCtrl_Start(control), Success);
    }

    // Returns when the run has begun.
    std::future<ErrorCode> runOnceBeside()
    {
        feed(kScans * kChannels);
        auto result = std::async(std::launch::async, TBufferedAoCtrl_RunOnce, control);
        awaitStart(clocked, result);
        return result;
    }

    void setTrigger(int32_t index, SignalDrop source, TriggerAction action, int32_t delay) const
    {
        TriggerImpl* const trigger = TBufferedAoCtrl_getTrigger(control, index);
        EXPECT_EQ(TTrigger_setSource(trigger, source), Success);
        EXPECT_EQ(TTrigger_setEdge(trigger, FallingEdge), Success);
        EXPECT_EQ(TTrigger_setAction(trigger, action), Success);
        EXPECT_EQ(TTrigger_setDelayCount(trigger, delay), Success);
    }

    void expectScans(uint32_t scans) const { expectPlayed(*this, played, scans); }
    ControlState state() const { return TDaqCtrlBase_getState(control); }

    sim::ClockedOutput& clocked = terminals.clocked;
};

TEST(ClockedOutput, PlaysABufferOnceAtTheRateAsked)
{
    for (const uint32_t product : kClockedProducts) {
        Player player(product);
        player.heard.listen(player.control, EvtBufferedAoStopped);
        EXPECT_EQ(TConvertClock_setRate(TBufferedAoCtrl_getConvertClock(player.control), 5000), Success);
        player.start(false);
        EXPECT_NEAR(player.clocked.scanRate(), 5000, 0.6);
        double value = 0;
        EXPECT_EQ(player.module().WriteSamples(0, 1, nullptr, &value), ErrorFuncBusy);

        player.kernel.advance(1100);
        player.expectScans(5);
        EXPECT_EQ(player.state(), Running);
        player.kernel.advance(1'000'000);
        player.expectScans(kScans);
        EXPECT_EQ(player.heard.next().Id, EvtBufferedAoStopped);
        EXPECT_EQ(player.state(), Stopped);

        player.start(false); // with the samples that follow
        player.clocked.play(100);
        player.expectScans(2 * kScans);
    }
}

TEST(ClockedOutput, GoesOnWithoutEndWhileTheHandlerRefills)
{
    constexpr uint32_t kSections = 30;
    for (const uint32_t product : kClockedProducts) {
        Player player(product);
        const auto refill = [](void*, void* arguments, void* user) {
            const auto& transmitted = *static_cast<BfdAoEventArgs*>(arguments);
            static_cast<Player*>(user)->feed(uint32_t(transmitted.Count));
            static_cast<Player*>(user)->heard.add(transmitted);
        };
        TDaqCtrlBase_addEventHandler(player.control, EvtBufferedAoDataTransmitted, refill, &player);
        player.heard.listen(player.control, EvtBufferedAoUnderrun);
        player.start(true);
        for (uint32_t section = 0; section < kSections; section++) {
            player.clocked.play(kSection);
            const BfdAoEventArgs event = player.heard.next();
            ASSERT_EQ(event.Id, EvtBufferedAoDataTransmitted);
            ASSERT_EQ(event.Count, int32_t(kSection * kChannels));
            ASSERT_EQ(event.Offset, int32_t(section * kSection % kScans * kChannels));
        }
        EXPECT_EQ(TBufferedAoCtrl_Stop(player.control, StopAtOnce), Success);
        EXPECT_EQ(player.state(), Stopped);
        player.clocked.play(kSection);
        player.expectScans(kSections * kSection);
    }
}

TEST(ClockedOutput, AProgramThatRefillsTooLateIsTold)
{
    for (const uint32_t product : kClockedProducts) {
        Player player(product);
        player.heard.listen(player.control, EvtBufferedAoUnderrun);
        player.start(true);
        player.clocked.play(kSection);
        player.feed(3 * kChannels);
        player.clocked.play(kScans - kSection + 3);
        player.expectScans(kScans + 3);

        player.clocked.play(1);
        const BfdAoEventArgs underrun = player.heard.next();
        EXPECT_EQ(underrun.Offset, int32_t(3 * kChannels));
        EXPECT_GT(underrun.Count, 0);
    }
}

// A refill may run dry while its handler is still at work.
TEST(ClockedOutput, TellsWhatEachUnderrunHasMissed)
{
    for (const uint32_t product : kClockedProducts) {
        Handler slow;
        Player player(product);
        slow.react = [&, isFirst = true]() mutable {
            if (std::exchange(isFirst, false)) {
                player.feed(3 * kChannels);
                player.clocked.play(5);
            }
        };
        player.heard.listen(player.control, EvtBufferedAoUnderrun);
        slow.listen(player.control, EvtBufferedAoUnderrun);
        player.start(true);
        player.clocked.play(kScans + 1);
        for (int underrun = 0; underrun < 2; underrun++) {
            EXPECT_GT(player.heard.next().Count, 0) << underrun;
        }
    }
}

// A card gives each ring the length that was sent last, and would play what stands beyond a shorter one.
TEST(ClockedOutput, IsRefusedAfterAnotherProgramHasSentItsLength)
{
    for (const uint32_t product : kClockedProducts) {
        Player player(product);
        const sim::ClockedOutputModel& model = player.terminals.model().clocked;
        player.card.answer(IOCTL_FAO_SET_BUFFER, [&](const sim::Request& request) {
            player.card.block.set(model.parameters + model.layout.ringLength, 2 * kScans * kChannels);
            return player.clocked.serve(request);
        });
        EXPECT_EQ(TBufferedAoCtrl_Prepare(player.control), ErrorFuncBusy);
        EXPECT_EQ(player.card.runState(model.state), Idle);
    }
}

// Also when the module has refused to put it at rest before the run.
TEST(ClockedOutput, LeavesAnOutputWhereItEndsWhenAnotherOneGetsItsRange)
{
    for (const uint32_t product : kClockedProducts) {
        Player player(product);
        player.card.answer(IOCTL_AO_WRITE_CH, [&, refusals = 2](const sim::Request& request) mutable {
            sim::Module& outputs = player.terminals;
            return refusals-- > 0 ? EIO : outputs.serve(request);
        });
        const uint32_t last = player.channels - 1;
        const ValueRange range = TAoChannel_getValueRange(player.channel(last));
        TAoChannel_setValueRange(player.channel(last), V_Neg10To10);
        player.start(false);
        player.clocked.play(kScans + 1);
        const double end = player.terminals.value(last);
        EXPECT_EQ(TAoChannel_setValueRange(player.channel(0), range), Success);
        EXPECT_EQ(player.terminals.value(last), end);
    }
}

// The handler that refills the buffer is often called first.
TEST(ClockedOutput, TellsWhatAnUnderrunHasMissedThoughItIsRefilled)
{
    constexpr uint32_t kLate = 3; // scans
    for (const uint32_t product : kClockedProducts) {
        Handler busy;
        Player player(product);
        busy.react = [&, isFirst = true]() mutable {
            if (std::exchange(isFirst, false)) {
                player.clocked.play(kScans - kSection + kLate);
                player.feed(kScans * kChannels);
            }
        };
        busy.listen(player.control, EvtBufferedAoDataTransmitted);
        player.heard.listen(player.control, EvtBufferedAoUnderrun);
        player.start(true);
        player.clocked.play(kSection);
        EXPECT_EQ(player.heard.next().Count, int32_t(kLate * kChannels)) << product;
    }
}

// The underrun is acknowledged only after the handler.
TEST(ClockedOutput, ARingThatAnUnderrunHandlerBeginsAnewIsEmpty)
{
    constexpr void (*kBeginnings[])(DaqCtrlBaseImpl*) = {
        [](DaqCtrlBaseImpl* control) { TBufferedAoCtrl_Stop(control, StopAtOnce); },
        [](DaqCtrlBaseImpl* control) {
            TBufferedAoCtrl_Release(control);
            TBufferedAoCtrl_Prepare(control);
        },
    };
    for (const uint32_t product : kClockedProducts) {
        for (const auto begin : kBeginnings) {
            HeardEvents<EventId> acknowledged;
            Handler beginner;
            Player player(product);
            beginner.react = [&] {
                begin(player.control);
                player.card.signal(EvtPropertyChanged); // comes after the acknowledgement
            };
            beginner.listen(player.control, EvtBufferedAoUnderrun);
            acknowledged.listen(player.control, EvtPropertyChanged);
            player.start(true);
            player.clocked.play(kScans + 3);
            acknowledged.next();
            int32_t room = 0;
            int32_t offset = 0;
            TBufferedAoCtrl_GetBufferStatus(player.control, &room, &offset);
            EXPECT_EQ(room, int32_t(kScans * kChannels));
        }
    }
}

// Its samples belong to the run that it was told of.
TEST(ClockedOutput, AHandlerThatRefillsAnEndedRunIsSentAway)
{
    for (const ControlState afterwards : {Stopped, Idle}) {
        std::promise<void> called;
        std::promise<void> ended;
        std::promise<ErrorCode> answer;
        Handler refill;
        Player player(ProductKX679);
        refill.react = [&, isFirst = true]() mutable {
            if (std::exchange(isFirst, false)) {
                called.set_value();
                ended.get_future().get();
                double volts[kChannels] = {};
                answer.set_value(TBufferedAoCtrl_SetData(player.control, sizeof(double), kChannels, volts));
            }
        };
        refill.listen(player.control, EvtBufferedAoDataTransmitted);
        player.start(true);
        player.clocked.play(kSection);
        called.get_future().get();
        EXPECT_EQ(TBufferedAoCtrl_Stop(player.control, StopAtOnce), Success);
        if (afterwards == Idle) {
            TBufferedAoCtrl_Release(player.control);
        }
        ended.set_value();
        EXPECT_EQ(answer.get_future().get(), WarningFuncStopped);
        EXPECT_EQ(player.state(), afterwards);
    }
}

// Not even while it has samples left to play. A run that can't be stopped goes on.
TEST(ClockedOutput, TakesNoRefillOnceTheProgramHasStoppedIt)
{
    const struct {
        int machine;
        ErrorCode stopped;
        ErrorCode refilled;
    } kCases[] = {{0, Success, WarningFuncStopped}, {EIO, ErrorDeviceIoTimeOut, Success}};
    for (const auto& row : kCases) {
        Log<ErrorCode> answers;
        Handler refill;
        Player player(ProductKX679);
        refill.react = [&] {
            double volts[kChannels] = {};
            answers.add(TBufferedAoCtrl_SetData(player.control, sizeof(double), kChannels, volts));
        };
        refill.listen(player.control, EvtBufferedAoDataTransmitted);
        player.start(true);
        player.clocked.play(kSection);
        EXPECT_EQ(answers.next(), Success);
        player.card.answer(IOCTL_FAO_EXEC, [&](const sim::Request&) { return row.machine; });
        EXPECT_EQ(TBufferedAoCtrl_Stop(player.control, StopAfterData), row.stopped);
        player.clocked.play(kSection);
        EXPECT_EQ(answers.next(), row.refilled);
    }
}

TEST(ClockedOutput, RefusesSamplesThatAreShorterThanItsOwn)
{
    const Player player(ProductKX679);
    uint16_t codes[kChannels] = {};
    EXPECT_EQ(TBufferedAoCtrl_SetData(player.control, sizeof *codes, kChannels, codes), ErrorFuncNotSpted);
}

TEST(ClockedOutput, WaitsForItsTrigger)
{
    const struct {
        uint32_t product;
        int32_t trigger;
        SignalDrop source;
        int32_t delay;
    } kCases[] = {
        {ProductKX679, 0, SignalExternalTrigger0, 0}, {ProductKX679, 1, SignalExternalTrigger1, 0},
        {ProductKX655, 0, SignalExternalTrigger0, 0}, {ProductKX655, 1, SignalExternalTrigger1, 0},
        {ProductKL236, 0, SignalExternalTrigger0, 3}, {ProductRV862, 0, SignalExternalTrigger0, 3},
        {ProductRV862, 1, SignalExternalTrigger0, 3}, {ProductKODA249, 0, SignalChassisLine0, 3},
        {ProductKODA249, 1, SignalChassisLine1, 3},
    };
    for (const auto& row : kCases) {
        Player player(row.product);
        player.setTrigger(row.trigger, row.source, TriggerStarts, row.delay);
        player.start(false);
        player.clocked.trigger(row.source, RisingEdge);
        player.clocked.play(50);
        player.expectScans(0);
        player.clocked.trigger(row.source, FallingEdge);
        player.clocked.play(7);
        player.expectScans(uint32_t(7 - row.delay));
    }
}

TEST(ClockedOutput, EndsSomeScansAfterATrigger)
{
    for (const uint32_t product : {ProductKL236, ProductRV862, ProductKODA249}) {
        const SignalDrop source = product == ProductKODA249 ? SignalChassisLine0 : SignalExternalTrigger0;
        Player player(product);
        player.setTrigger(0, source, TriggerStops, 3);
        player.start(true);
        player.clocked.play(4);
        player.clocked.trigger(source, FallingEdge);
        player.clocked.play(50);
        player.expectScans(7);
        EXPECT_EQ(player.state(), Stopped);
    }
}

TEST(ClockedOutput, ABlockingRunEndsWithItsDataAStopOrARelease)
{
    const struct {
        void (*end)(Player&);
        uint32_t scans;
        ControlState state;
    } kCases[] = {
        {[](Player& player) { player.clocked.play(kScans); }, kScans, Stopped},
        {[](Player& player) { TBufferedAoCtrl_Stop(player.control, StopAtOnce); }, 2, Stopped},
        {[](Player& player) {
             EXPECT_EQ(TBufferedAoCtrl_RunOnce(player.control), ErrorFuncBusy);
             TConvertClock_setRate(TBufferedAoCtrl_getConvertClock(player.control), 2000);
             TBufferedAoCtrl_Stop(player.control, StopAtOnce);
             EXPECT_FALSE(player.clocked.isRunning());
             player.clocked.play(kScans);
         },
         2, Idle},
        {[](Player& player) { TBufferedAoCtrl_Release(player.control); }, 2, Idle},
        {[](Player& player) { TDaqCtrlBase_Cleanup(player.control); }, 2, Uninited},
    };
    for (const uint32_t product : kClockedProducts) {
        for (const auto& row : kCases) {
            Player player(product);
            std::future<ErrorCode> run = player.runOnceBeside();
            player.clocked.play(2);
            EXPECT_EQ(TAoChannel_getValueRange(player.channel(0)), V_Neg10To10) << "the device is not locked";
            EXPECT_EQ(run.wait_for(std::chrono::seconds(0)), std::future_status::timeout);
            row.end(player);
            EXPECT_EQ(run.get(), Success);
            player.expectScans(row.scans);
            EXPECT_EQ(player.state(), row.state);
        }
    }
}

TEST(ClockedOutput, ABlockingRunFailsWhenTheModuleIsUnplugged)
{
    for (const uint32_t product : {ProductRV862, ProductRV896, ProductKODA249}) {
        Player player(product);
        std::future<ErrorCode> run = player.runOnceBeside();
        player.card.unplug();
        EXPECT_EQ(run.get(), ErrorDeviceIoTimeOut);
    }
}

TEST(ClockedOutput, ABlockingRunEndsWhenTheDeviceIsClosed)
{
    const OutputCard outputs(ProductKL236);
    void* device = nullptr;
    void* module = nullptr;
    void* ring = nullptr;
    ASSERT_EQ(KvxDeviceOpen(outputs.card.number, ModeWrite, &device), Success);
    KvxDeviceGetModuleHandle(device, DaqAo, 0, &module);
    ASSERT_EQ(KvxBufferedAoPrepare(module, kScans, &ring), Success);
    auto run = std::async(std::launch::async, KvxBufferedAoRunOnce, module, 0);
    awaitStart(outputs.terminals.clocked, run);
    EXPECT_EQ(KvxDeviceClose(device), Success);
    EXPECT_EQ(run.get(), Success);
}

TEST(ClockedOutput, AnEmptyBufferDoesNotPlayTheOneOfBefore)
{
    Player player(ProductKX679);
    player.start(false);
    player.clocked.play(kScans);
    TScanChannel_setSamples(TBufferedAoCtrl_getScanChannel(player.control), 0);
    double value = 0;
    EXPECT_EQ(TBufferedAoCtrl_SetData(player.control, sizeof value, 1, &value), WarningParamOutOfRange);
    EXPECT_EQ(TBufferedAoCtrl_Start(player.control), ErrorFuncNotInited);
}

TEST(ClockedOutput, TheFlatFunctionsKeepARingFilled)
{
    constexpr uint32_t kLength = kScans * kChannels;
    constexpr uint32_t kRounds = 3;
    for (const uint32_t product : kClockedProducts) {
        std::vector<Played> played;
        const OutputCard outputs(product);
        void* device = nullptr;
        void* module = nullptr;
        ASSERT_EQ(KvxDeviceOpen(outputs.card.number, ModeWrite, &device), Success);
        KvxDeviceGetModuleHandle(device, DaqAo, 0, &module);
        std::vector ranges(outputs.channels, V_Neg10To10);
        uint32_t start = outputs.channels - kChannels;
        uint32_t count = kChannels;
        KvxPropertyWrite(module, CFG_VrgTypeOfChannels, outputs.channels * 4, ranges.data(), 0);
        KvxPropertyWrite(module, CFG_ScanChannelStart, sizeof start, &start, 0);
        KvxPropertyWrite(module, CFG_ScanChannelCount, sizeof count, &count, 0);
        void* ring = nullptr;
        ASSERT_EQ(KvxBufferedAoPrepare(module, kLength, &ring), Success);
        outputs.terminals.watch([&](uint32_t channel, double value) { played.push_back({channel, value}); });

        uint32_t written = 0;
        uint32_t position = 0;
        for (uint32_t scan = 0; scan < kRounds * kScans; scan++) {
            uint32_t room = 0;
            uint32_t offset = 0;
            KvxEventGetLastStatus(module, EvtBufferedAoDataTransmitted, &room, &offset);
            for (uint32_t i = 0; i < room; i++) {
                double value = sampleAt(written++);
                KvxBufferedAoScaleData(module, &value, static_cast<uint32_t*>(ring) + (offset + i) % kLength,
                                       1, &position);
            }
            KvxEventClearFlag(module, EvtBufferedAoDataTransmitted, room, 0);
            EXPECT_EQ(KvxBufferedAoRun(module), scan == 0 ? Success : ErrorFuncBusy);
            outputs.terminals.clocked.play(1);
        }
        KvxDeviceClose(device);
        EXPECT_FALSE(outputs.terminals.clocked.isRunning());
        expectPlayed(outputs, played, kRounds * kScans);
    }
}

} // namespace
