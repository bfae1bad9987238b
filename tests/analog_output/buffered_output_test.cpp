// What passes between clocked output and the kernel driver: settings, requests, and positions in the ring.
#include <gmock/gmock.h>

#include "tests/analog_output/outputs.h"
#include "user/zelutil.h"

namespace {

using testing::ElementsAre;
using Words = std::pair<uint32_t, uint32_t>;

constexpr ErrorCode kOutOfRange = WarningPropValueOutOfRange;

struct ClockedOutputs : OpenOutputs {
    using OpenOutputs::OpenOutputs;

    ErrorCode prepare(uint32_t samples) { return module.BfdAoPrepare(samples, ring); }
    uint32_t get(PropertyId id) { return readProperty<uint32_t>(module, id); }

    template <class Value = uint32_t>
    Value sent(uint32_t offset) const
    {
        return card.requests(IOCTL_FAO_SET_PARAM).back().get<Value>(offset);
    }

    // Commands and their options since the last call
    std::vector<Words> executed()
    {
        std::vector<Words> commands;
        for (const sim::Request& request : card.requests(IOCTL_FAO_EXEC)) {
            commands.emplace_back(request.get<uint32_t>(0), request.get<uint32_t>(4));
        }
        card.forgetRequests();
        return commands;
    }

    // Count and offset; 7 where the status was not written.
    Words status(EventId event)
    {
        EventStatus status = {.Size = sizeof status, .General = {7, 7}};
        EXPECT_EQ(module.EventGetStatus(event, status), Success);
        return {status.General.lParam, status.General.rParam};
    }

    void clear(EventId event, uint32_t count = 0, uint32_t offset = 0)
    {
        EventStatus status = {.Size = sizeof status, .General = {count, offset}};
        EXPECT_EQ(module.EventClearFlag(event, status), Success);
    }

    const sim::ClockedOutputModel& model = terminals.model().clocked;
    void* ring = nullptr;
};

// Also when the kernel driver has preset nothing.
TEST(BufferedOutput, PlaysAThousandScansASecondUnlessTold)
{
    for (const ProductId product : kClockedProducts) {
        const OutputCard outputs(product);
        const sim::ClockedOutputModel& clocked = outputs.terminals.model().clocked;
        memset(outputs.card.block.at(clocked.parameters, clocked.layout.size), 0, clocked.layout.size);
        const OpenDevice device(outputs.card);
        void* ring = nullptr;
        ASSERT_EQ(device.module<DaqAoModule>()->BfdAoPrepare(64, ring), Success);
        EXPECT_NEAR(outputs.terminals.clocked.scanRate(), 1000, 1);
        const sim::Request sent = outputs.card.requests(IOCTL_FAO_SET_PARAM).back();
        EXPECT_EQ(sent.get<SignalDrop>(clocked.layout.clockSource), SignalInternalClock);
    }
}

TEST(BufferedOutput, RatesBecomeTheWordsOfEachClock)
{
    const struct {
        uint32_t product;
        double asked;
        ErrorCode result;
        double told;
        uint32_t divider;
    } kCases[] = {
        {ProductKX679, 5e6, kOutOfRange, 100e6 / 33, 32},
        {ProductKX679, 1.5, Success, 100e6 / 66'666'666, 66'666'665},
        {ProductKX679, 0.01, kOutOfRange, 100e6 / 4'291'845'493, 4'291'845'492},
        {ProductKX679, NAN, kOutOfRange, 100e6 / 4'291'845'493, 4'291'845'492},
        {ProductKX655, 1e6, kOutOfRange, 500'000, 199},
        {ProductKL236, 3000, Success, 40e6 / 13'333, 13'332},
        {ProductKL247B, 0, kOutOfRange, 0.05, 799'999'999},
        {ProductKL236, 4e6, kOutOfRange, 1e6, 39},
        {ProductKL258BE, 20e6, kOutOfRange, 10e6, 3},
        {ProductKL258BE, HUGE_VAL, kOutOfRange, 10e6, 3},
        {ProductRV862, 250'000, kOutOfRange, 192'000, 0},
        {ProductRV862, 10, kOutOfRange, 14'660'156 * 75e6 / ldexp(4096, 28), 5},
        {ProductRV862, 8000, Success, 117'281'241 * 75e6 / ldexp(4096, 28), 4}, // just in the next band
        {ProductRV896, 1000, Success, 1000, 33'333},
        {ProductRV896, 500'000, kOutOfRange, 66'666'000 / 2 / 166.0, 166},
        {ProductKODA249, 3000, Success, 50e6 / 16'666, 16'666},
        {ProductKODA249, 30'000, kOutOfRange, 10'000, 5000},
    };
    for (const auto& row : kCases) {
        ClockedOutputs outputs(row.product);
        SCOPED_TRACE(row.asked);
        outputs.set(CFG_ScanChannelCount, 2);
        EXPECT_EQ(outputs.set(CFG_ConvertClockRatePerChannel, row.asked, UpdHW), row.result);
        const auto told = readProperty<double>(outputs.module, CFG_ConvertClockRatePerChannel);
        EXPECT_NEAR(told, row.told, 1e-9);
        EXPECT_NEAR(outputs.sent<double>(outputs.model.layout.rate), row.told, 1e-9);
        EXPECT_EQ(outputs.sent(outputs.model.layout.divider), row.divider);
        EXPECT_EQ(outputs.set(CFG_ConvertClockRatePerChannel, told), Success);
    }
}

TEST(BufferedOutput, AClockFromOutsideHasTheRateThatTheProgramTells)
{
    const std::pair<uint32_t, SignalDrop> kCases[] = {{ProductKX679, SignalExternalClock},
                                                      {ProductKL236, SignalExternalClock},
                                                      {ProductKODA249, SignalChassisLine0}};
    for (const auto& [product, source] : kCases) {
        ClockedOutputs outputs(product);
        EXPECT_EQ(outputs.set(CFG_ConvertClockSource, source), Success);
        for (const double rate : {1234.5, 0.001}) { // slower than each card's own clock
            EXPECT_EQ(outputs.set(CFG_ConvertClockRatePerChannel, rate, UpdHW), Success);
            EXPECT_EQ(readProperty<double>(outputs.module, CFG_ConvertClockRatePerChannel), rate);
            EXPECT_EQ(outputs.sent<double>(outputs.model.layout.rate), rate);
        }
    }
}

TEST(BufferedOutput, TheRateDividedByTheChannelsTravelsWithTheNextSend)
{
    for (const uint32_t product : {ProductKL236, ProductKL258BE}) {
        ClockedOutputs outputs(product);
        outputs.set(CFG_ScanChannelCount, 2);
        outputs.set(CFG_ConvertClockRatePerChannel, 3000.0, UpdHW);
        EXPECT_EQ(outputs.sent<double>(16), 3000);
        outputs.prepare(8);
        EXPECT_EQ(outputs.sent<double>(16), 1500);
    }
}

TEST(BufferedOutput, TheKoda249CountsInTheTimeBaseThatIsRoutedToIt)
{
    ClockedOutputs outputs(ProductKODA249);
    const PropertyId timeBase = PropertyId(CFG_DeviceRtEndpoint0Source + 6);
    ASSERT_EQ(writeProperty(*outputs.device.get(), timeBase, SignalChassisTimeBase), Success);
    outputs.set(CFG_ConvertClockRatePerChannel, 1000.0, UpdHW);
    EXPECT_EQ(outputs.sent(16), 16'384u);
}

TEST(BufferedOutput, AScanIsKeptAsWrittenAndSentAsItFits)
{
    const struct {
        uint32_t start;
        uint32_t count;
        ErrorCode startResult;
        ErrorCode countResult;
        Words scanned;
    } kCases[] = {
        {1, 3, Success, Success, {1, 3}},     {2, 3, Success, WarningPropValueConflict, {2, 2}},
        {2, 5, Success, kOutOfRange, {2, 2}}, {0, 0, Success, kOutOfRange, {0, 1}},
        {9, 1, kOutOfRange, Success, {3, 1}},
    };
    for (const auto& row : kCases) {
        ClockedOutputs outputs(ProductRV896);
        EXPECT_EQ(outputs.set(CFG_ScanChannelStart, row.start), row.startResult);
        EXPECT_TRUE(outputs.card.requests(IOCTL_FAO_SET_PARAM).empty());
        EXPECT_EQ(outputs.set(CFG_ScanChannelCount, row.count, UpdHW), row.countResult);
        EXPECT_EQ(Words(outputs.get(CFG_ScanChannelStart), outputs.get(CFG_ScanChannelCount)), row.scanned);
        EXPECT_EQ(Words(outputs.sent(4), outputs.sent(8)), row.scanned);
        outputs.set(CFG_ScanChannelStart, 0);
        EXPECT_EQ(outputs.get(CFG_ScanChannelCount), std::clamp(row.count, 1u, 4u));
        outputs.card.refuse(IOCTL_FAO_SET_PARAM);
        EXPECT_EQ(outputs.set(CFG_ScanChannelCount, row.count, UpdHW), ErrorFuncBusy);
    }
}

TEST(BufferedOutput, ASectionFitsIntoTheRing)
{
    for (const auto& [asked, fitted] : {Words(0, 501), Words(2000, 1001), Words(300, 300)}) {
        ClockedOutputs outputs(ProductRV862);
        EXPECT_EQ(outputs.set(CFG_SectionDataCount, asked, UpdHW), Success);
        EXPECT_TRUE(outputs.card.requests(IOCTL_FAO_SET_PARAM).empty());
        outputs.prepare(1001);
        EXPECT_EQ(outputs.sent(0x20), fitted);
        EXPECT_EQ(outputs.get(CFG_SectionDataCount), fitted);
    }
}

TEST(BufferedOutput, DelaysHaveEachFamilysLimits)
{
    const struct {
        uint32_t product;
        uint32_t written;
        uint32_t read;
        uint32_t sent;
    } kCases[] = {
        {ProductKX679, 5, 0, 5},     {ProductKX655, 5, 0, 5},
        {ProductKL236, ~0u, 0, ~0u}, {ProductKL236, 0x1000000, 0xFFFFFF, 0x1000000},
        {ProductRV862, ~0u, 0, 0},   {ProductKODA249, ~0u, 0xFFFFFF, 0xFFFFFF},
    };
    for (const auto& row : kCases) {
        ClockedOutputs outputs(row.product);
        EXPECT_EQ(outputs.set(CFG_TriggerDelayCount, row.written, UpdHW), kOutOfRange);
        EXPECT_EQ(outputs.get(CFG_TriggerDelayCount), row.read);
        EXPECT_EQ(outputs.sent(outputs.model.layout.triggers[0] + 12), row.sent);
    }
}

TEST(BufferedOutput, OnlyTheKl236HasATriggerLevel)
{
    EXPECT_EQ(ClockedOutputs(ProductRV862).set(CFG_TriggerSourceLevel, 2.5), ErrorPropNotSpted);
    ClockedOutputs outputs(ProductKL236);
    EXPECT_EQ(outputs.set(CFG_TriggerSourceLevel, 2.5, UpdHW), Success);
    EXPECT_EQ(readProperty<double>(outputs.module, CFG_TriggerSourceLevel), 2.5);
    EXPECT_EQ(outputs.sent<double>(72), 2.5);
}

// The setting takes the values of the feature's list and no others.
void expectChoices(ClockedOutputs& outputs, PropertyId feature, PropertyId setting)
{
    std::vector<uint32_t> taken;
    for (uint32_t value = 0; value < 1000; value++) {
        if (outputs.set(setting, value) == Success) {
            taken.push_back(outputs.get(setting));
        }
    }
    EXPECT_EQ(taken, readList<uint32_t>(outputs.module, feature)) << "property " << setting;
}

template <class Value>
void expectLimits(ClockedOutputs& outputs, PropertyId feature, PropertyId setting, Value step)
{
    const MathInterval range = readProperty<MathInterval>(outputs.module, feature);
    EXPECT_EQ(outputs.set(setting, Value(range.Min)), Success);
    EXPECT_EQ(outputs.set(setting, Value(range.Max)), Success);
    EXPECT_EQ(outputs.set(setting, Value(range.Min - step)), kOutOfRange);
    EXPECT_EQ(outputs.set(setting, Value(range.Max + step)), kOutOfRange);
}

TEST(BufferedOutput, TheFeaturesInTheDatabaseAreWhatTheDriverAccepts)
{
    for (const uint32_t product : kClockedProducts) {
        ClockedOutputs outputs(product);
        expectChoices(outputs, CFG_FeatureConvertClockSources, CFG_ConvertClockSource);
        outputs.set(CFG_ConvertClockSource, SignalInternalClock); // the limits are those of the card's own
        expectLimits(outputs, CFG_FeatureConvertClockRateRange, CFG_ConvertClockRatePerChannel, 1e-4);
        if (outputs.terminals.model().references) {
            expectLimits(outputs, CFG_FeatureExtRefRange, CFG_ExtRefValueForBipolar, 1e-4);
        }
        const bool listed = askForSize(outputs.module, CFG_FeatureTriggersCount) == Success;
        const uint32_t triggers = listed ? outputs.get(CFG_FeatureTriggersCount) : 0;
        EXPECT_EQ(outputs.set(CFG_TriggerSourceEdge, BothEdge),
                  triggers > 0 ? ErrorPropValueNotSpted : ErrorPropNotSpted);
        EXPECT_EQ(outputs.set(CFG_Trigger1SourceEdge, BothEdge),
                  triggers > 1 ? ErrorPropValueNotSpted : ErrorPropNotSpted);
        if (triggers > 0) {
            expectChoices(outputs, CFG_FeatureTriggerSources, CFG_TriggerSource);
            expectChoices(outputs, CFG_FeatureTriggerActions, CFG_TriggerAction);
            expectLimits(outputs, CFG_FeatureTriggerDelayCountRange, CFG_TriggerDelayCount, 1);
        }
        if (triggers > 1) {
            expectChoices(outputs, CFG_FeatureTrigger1Sources, CFG_Trigger1Source);
            expectChoices(outputs, CFG_FeatureTrigger1Actions, CFG_Trigger1Action);
            expectLimits(outputs, CFG_FeatureTrigger1DelayCountRange, CFG_Trigger1DelayCount, 1);
        }
    }
}

TEST(BufferedOutput, EachStateTakesItsOwnCommands)
{
    ClockedOutputs outputs(ProductKODA249);
    DaqAoModule& module = outputs.module;
    EXPECT_EQ(outputs.prepare(0), Success);
    EXPECT_EQ(outputs.ring, nullptr);
    EXPECT_EQ(module.BfdAoRun(), ErrorFuncNotInited);
    EXPECT_EQ(module.BfdAoRelease(), Success);
    EXPECT_EQ(outputs.prepare(8), Success);
    EXPECT_EQ(module.BfdAoGetState(), uint32_t(Prepared));
    EXPECT_EQ(module.BfdAoStop(StopAtOnce), Success);
    EXPECT_THAT(outputs.executed(), ElementsAre());

    EXPECT_EQ(module.BfdAoRun(), Success);
    EXPECT_EQ(module.BfdAoGetState(), uint32_t(Running));
    EXPECT_EQ(outputs.prepare(8), ErrorFuncBusy);
    EXPECT_EQ(module.BfdAoRunOnce(true), ErrorFuncBusy);
    EXPECT_EQ(module.BfdAoStop(5), Success);
    EXPECT_EQ(module.BfdAoRunOnce(true), Success);
    EXPECT_EQ(module.BfdAoStop(StopAfterData), Success);
    EXPECT_THAT(outputs.executed(), ElementsAre(Words(0, 2), Words(1, 2), Words(0, 1), Words(1, 0)));

    EXPECT_EQ(outputs.prepare(8), Success);
    EXPECT_EQ(outputs.device->Reset(1), Success);
    EXPECT_THAT(outputs.executed(), ElementsAre(Words(1, 1), Words(1, 1)));
    EXPECT_EQ(module.BfdAoGetState(), uint32_t(Idle));
}

TEST(BufferedOutput, WhatNoProgramHasWrittenPlaysAsZero)
{
    for (const uint32_t product : kClockedProducts) {
        ClockedOutputs outputs(product);
        outputs.set(CFG_ScanChannelCount, 2);
        ASSERT_EQ(outputs.prepare(8), Success);
        for (const ValueRange range : readList<ValueRange>(outputs.module, CFG_FeatureVrgTypes)) {
            SCOPED_TRACE(range);
            outputs.setRanges(range); // of the buffer that is prepared, and then of a new one
            for (const bool isNew : {false, true}) {
                double values[] = {1, 1};
                outputs.module.WriteSamples(0, 2, nullptr, values);
                ASSERT_EQ(isNew ? outputs.prepare(8) : Success, Success);
                ASSERT_EQ(outputs.module.BfdAoRunOnce(true), Success);
                outputs.terminals.clocked.play(4);
                for (const uint32_t channel : {0, 1}) {
                    EXPECT_TRUE(outputs.carries(channel, range == mA_4To20 ? 4 : 0));
                }
            }
        }
    }
}

TEST(BufferedOutput, ARingOfTheSameLengthKeepsItsSamplesAndAFailureLeavesNone)
{
    ClockedOutputs outputs(ProductKX679);
    const auto first = [&]() -> uint32_t& { return *static_cast<uint32_t*>(outputs.ring); };
    outputs.prepare(8);
    first() = 42;
    outputs.prepare(8);
    EXPECT_EQ(first(), 42u);
    outputs.prepare(9);
    EXPECT_NE(first(), 42u);

    EXPECT_EQ(outputs.prepare((1u << 30) + 1), ErrorMemoryNotEnough);
    EXPECT_EQ(outputs.ring, nullptr);
    EXPECT_EQ(outputs.module.BfdAoRun(), ErrorFuncNotInited);
    outputs.prepare(8);
    outputs.card.refuse(IOCTL_FAO_SET_PARAM);
    EXPECT_EQ(outputs.prepare(8), ErrorFuncBusy);
    EXPECT_EQ(outputs.ring, nullptr);
}

TEST(BufferedOutput, PlaysAgainAfterAReplugWithItsSettingsAndItsEvents)
{
    for (const uint32_t product : {ProductRV862, ProductRV896, ProductKODA249}) {
        ClockedOutputs outputs(product);
        HANDLE stopped = nullptr;
        outputs.module.EventGetHandle(EvtBufferedAoStopped, stopped);
        outputs.set(CFG_ScanChannelCount, 2);
        outputs.prepare(8);
        outputs.module.BfdAoRun();
        outputs.unplug();
        outputs.replug();
        EXPECT_EQ(outputs.module.BfdAoRun(), ErrorFuncNotInited);

        EXPECT_EQ(outputs.prepare(8), Success);
        EXPECT_EQ(outputs.module.BfdAoRunOnce(true), Success);
        outputs.terminals.clocked.play(3);
        EXPECT_NE(WaitForMultipleObjects(1, &stopped, false, 0), WAIT_OBJECT_0);
        outputs.terminals.clocked.play(1);
        EXPECT_EQ(WaitForMultipleObjects(1, &stopped, false, 0), WAIT_OBJECT_0);
    }
}

TEST(BufferedOutput, PlaysOnceThoughSignalsToTheProcessInterruptTheWait)
{
    for (const ProductId product : kClockedProducts) {
        ClockedOutputs outputs(product);
        const uint32_t ends = outputs.model.eventWords + 4 * (outputs.model.eventsByTheirIds ? 4 : 3);
        outputs.card.whims.choose({sim::Whim::Interruptions});
        outputs.set(CFG_ScanChannelCount, 1);
        for (uint32_t runs = 1; runs <= 3; runs++) {
            ASSERT_EQ(outputs.prepare(8), Success);
            const std::jthread clock([&](const std::stop_token& end) {
                while (!end.stop_requested()) {
                    std::this_thread::sleep_for(std::chrono::milliseconds(1));
                    outputs.kernel.advance(1000);
                }
            });
            EXPECT_EQ(outputs.module.BfdAoRunOnce(false), Success);
            EXPECT_EQ(outputs.card.block.get<uint32_t>(ends), 1) << "in run " << runs;
        }
    }
}

TEST(BufferedOutput, ThePositionsTellWhatIsFreeAndWhatWasMissed)
{
    const struct {
        uint32_t played;
        uint32_t filled;
        uint32_t wrapped;
        uint32_t room;
        Words underrun;
    } kCases[] = {
        {100, 300, 0, 800, {7, 7}}, {300, 300, 0, 1000, {7, 7}},     {300, 300, 1, 0, {7, 7}},
        {400, 300, 1, 100, {7, 7}}, {400, 300, 0, 1000, {100, 300}},
    };
    ClockedOutputs outputs(ProductRV862);
    sim::Memory& block = outputs.card.block;
    outputs.clear(EvtBufferedAoDataTransmitted, 5); // there is no ring yet
    outputs.prepare(1000);
    for (const auto& row : kCases) {
        block.set(outputs.model.kernelPosition, row.played);
        block.set(outputs.model.userPosition, row.filled);
        block.set(outputs.model.wrapped, row.wrapped);
        EXPECT_EQ(outputs.status(EvtBufferedAoDataTransmitted), Words(row.room, row.filled));
        EXPECT_EQ(outputs.status(EvtBufferedAoUnderrun), row.underrun);
    }
    for (const Words& told : {Words(100, 300), Words(0, 0)}) { // without a count: the last one
        block.set(outputs.model.wrapped, 0u);
        EXPECT_EQ(outputs.status(EvtBufferedAoUnderrun), Words(100, 300));
        outputs.clear(EvtBufferedAoUnderrun, told.first, told.second);
        EXPECT_EQ(outputs.status(EvtBufferedAoUnderrun), Words(7, 7));
    }
    outputs.clear(EvtBufferedAoDataTransmitted, ~0u);
    EXPECT_EQ(outputs.status(EvtBufferedAoDataTransmitted).second, (300 + uint64_t(~0u)) % 1000);
}

TEST(BufferedOutput, EventsHaveTheirOwnWordsInTheBlock)
{
    for (const uint32_t product : kClockedProducts) {
        ClockedOutputs outputs(product);
        const std::span words(
            reinterpret_cast<uint32_t*>(outputs.card.block.at(outputs.model.eventWords, 20)), 5);
        std::ranges::copy(std::array{11, 12, 13, 14, 15}, words.begin());
        const bool tellsWord = product == ProductRV862 || product == ProductKODA249;
        EXPECT_EQ(outputs.status(EvtBufferedAoCacheEmptied), tellsWord ? Words(15, 7) : Words(1, 0));
        const bool tellsWordAlone = outputs.card.family.driver == std::string("zelkx679");
        EXPECT_EQ(outputs.status(EvtBufferedAoTransStopped), Words(13, tellsWordAlone ? 0 : 7));
        for (int32_t event = EvtBufferedAoDataTransmitted; event <= EvtBufferedAoStopped; event++) {
            outputs.clear(EventId(event));
        }
        EXPECT_THAT(words, ElementsAre(0, 0, 13, 14, 0));

        HANDLE handle = nullptr;
        EventStatus status = {};
        for (const int32_t other : {EvtBufferedAoDataTransmitted - 1, EvtBufferedAoStopped + 1}) {
            EXPECT_EQ(outputs.module.EventGetHandle(EventId(other), handle), ErrorEventNotSpted);
            EXPECT_EQ(outputs.module.EventGetStatus(EventId(other), status), ErrorEventNotSpted);
            EXPECT_EQ(outputs.module.EventClearFlag(EventId(other), status), ErrorEventNotSpted);
        }
    }
}

// A long run, from the middle of a scan, with a ramp, a curve and a line as maps.
TEST(BufferedOutput, EachValueIsScaledByTheMapOfItsChannel)
{
    constexpr uint32_t kCount = 4000;
    ClockedOutputs outputs(ProductRV896);
    DaqAoModule& module = outputs.module;
    outputs.setList(CFG_VrgTypeOfChannels, std::vector{V_0To5, mA_4To20, V_0To5, V_0To5});
    struct {
        MapFuncPiece piece;
        double square;
    } curve = {{.Size = sizeof curve, .Degree = 2, .UpperLimit = 20, .Coef = {3, 0}}, 100};
    MapFuncPiece line = {.Size = sizeof line, .Degree = 1, .UpperLimit = 30, .Coef = {0, 5000}};
    ASSERT_EQ(module.SetScaleTable(2, sizeof curve, &curve.piece), Success);
    ASSERT_EQ(module.SetScaleTable(3, sizeof line, &line), Success);
    outputs.set(CFG_ScanChannelStart, 1);
    outputs.set(CFG_ScanChannelCount, 3, UpdHW);
    outputs.set(CFG_ScanChannelCount, 1); // not in force yet

    std::vector<double> values;
    for (uint32_t i = 0; i < kCount; i++) {
        values.push_back(i % 29 - 3.5);
    }
    std::vector<uint32_t> samples(kCount);
    uint32_t position = 2;
    EXPECT_EQ(module.BfdAoScaleData(values.data(), samples.data(), kCount, &position), Success);
    EXPECT_EQ(position, (2 + kCount) % 3);
    for (uint32_t i = 0; i < kCount; i++) {
        const double limited = std::min(values[i], 20.0);
        const double codes[] = {(limited - 4) * 4096, 3 + 100 * limited * limited, 5000 * values[i]};
        ASSERT_EQ(samples[i], uint32_t(std::clamp(codes[(2 + i) % 3], 0.0, 65535.0))) << "sample " << i;
    }
    position = 3;
    EXPECT_EQ(module.BfdAoScaleData(values.data(), samples.data(), 1, &position), ErrorParamOutOfRange);
    EXPECT_EQ(module.BfdAoScaleData(nullptr, samples.data(), 1, nullptr), ErrorBufferIsNull);
}

} // namespace
