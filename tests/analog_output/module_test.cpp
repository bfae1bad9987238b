// The modules of analog output where families differ, with bad input, and when the machine fails.
#include <gmock/gmock.h>

#include "tests/analog_output/outputs.h"
#include "tests/support/fault_sweep.h"

namespace {

using testing::Each;
using testing::ElementsAre;
using testing::ElementsAreArray;

MapFuncPiece constantCode(double code)
{
    return {.Size = sizeof(MapFuncPiece), .Degree = 1, .UpperLimit = 100, .Coef = {code, 0}};
}

uint32_t mapSize(DaqAoModule& module, uint32_t channel)
{
    uint32_t size = 0;
    module.GetScaleTable(channel, size, nullptr);
    return size;
}

TEST(AoModule, BadInputLeavesOutputsAndMapsAsTheyWere)
{
    for (const uint32_t product : allProducts()) {
        OpenOutputs outputs(product);
        DaqAoModule& module = outputs.module;
        outputs.setRanges(V_Neg10To10);
        outputs.write(0, 3);
        outputs.card.forgetRequests();

        double values[33] = {};
        EXPECT_EQ(module.WriteSamples(outputs.channels, 1, nullptr, values), ErrorParamOutOfRange);
        EXPECT_EQ(module.WriteSamples(0, outputs.channels + 1, nullptr, values), ErrorParamOutOfRange);
        EXPECT_EQ(module.WriteSamples(0, 1, nullptr, nullptr), ErrorBufferIsNull);
        EXPECT_EQ(module.WriteSamples(0, 0, nullptr, values), Success);
        EXPECT_TRUE(outputs.carries(0, 3));

        const ValueRange other = readList<ValueRange>(module, CFG_FeatureVrgTypes)[1];
        std::vector ranges(outputs.channels, other);
        ranges.back() = V_Neg2pt5To2pt5;
        EXPECT_EQ(outputs.setList(CFG_VrgTypeOfChannels, ranges), ErrorPropValueNotSpted);
        EXPECT_EQ(outputs.set(CFG_VrgTypeOfChannels, other), ErrorBufferTooSmall);
        EXPECT_EQ(outputs.set(CFG_FeatureDataSize, 2), ErrorPropNotSpted);
        EXPECT_TRUE(outputs.card.requests(IOCTL_AO_SET_CH).empty());
        outputs.card.refuse(IOCTL_AO_SET_CH);
        EXPECT_EQ(outputs.setRanges(other, NtfNow), ErrorDeviceIoTimeOut);
        EXPECT_TRUE(outputs.card.requests(IOCTL_DEV_TRIGGER_EVENT).empty());

        MapFuncPiece piece = constantCode(0);
        EXPECT_EQ(module.SetScaleTable(0, sizeof piece - 4, &piece), ErrorParamFmtUnexpted);
        piece.Degree = 1000;
        EXPECT_EQ(module.SetScaleTable(0, sizeof piece, &piece), ErrorParamFmtUnexpted);
        piece = {};
        EXPECT_EQ(module.SetScaleTable(0, sizeof piece, &piece), ErrorParamFmtUnexpted);

        outputs.write(0, -7);
        EXPECT_TRUE(outputs.carries(0, -7));
    }
}

TEST(AoModule, ADeviceOpenedForReadingDrivesNothingButFollowsTheWriter)
{
    for (const uint32_t product : kClockedProducts) {
        OpenOutputs writer(product);
        const OpenDevice device(writer.card, ModeRead);
        DaqAoModule& reader = *device.module<DaqAoModule>();
        writer.setRanges(V_Neg10To10);
        writer.set(CFG_ScanChannelCount, 2);
        void* ring = nullptr;
        ASSERT_EQ(writer.module.BfdAoPrepare(8, ring), Success);

        EXPECT_EQ(reader.WriteSamples(0, 1, nullptr, nullptr), ErrorPrivilegeNotHeld);
        EXPECT_EQ(reader.BfdAoPrepare(8, ring), ErrorPrivilegeNotHeld);
        EXPECT_EQ(reader.BfdAoRun(), ErrorPrivilegeNotHeld);
        EXPECT_EQ(reader.BfdAoRunOnce(false), ErrorPrivilegeNotHeld);
        EXPECT_EQ(reader.BfdAoStop(StopAtOnce), ErrorPrivilegeNotHeld);
        EXPECT_EQ(reader.BfdAoRelease(), ErrorPrivilegeNotHeld);
        EventStatus status = {.Size = sizeof status, .General = {3, 0}};
        EXPECT_EQ(reader.EventClearFlag(EvtBufferedAoDataTransmitted, status), Success);
        writer.module.EventGetStatus(EvtBufferedAoDataTransmitted, status);
        EXPECT_EQ(status.General.rParam, 0u);

        EXPECT_THAT(readList<ValueRange>(reader, CFG_VrgTypeOfChannels), Each(V_Neg10To10));
        device->Refresh();
        EXPECT_EQ(readProperty<uint32_t>(reader, CFG_ScanChannelCount), 2u);
    }
}

TEST(AoModule, ValuesFollowARangeThatSomebodyElseHasSet)
{
    for (const uint32_t product : allProducts()) {
        OpenOutputs outputs(product, ModeWriteShared);
        const OpenDevice other(outputs.card, ModeWriteShared);
        DaqAoModule& module = *other.module<DaqAoModule>();
        double value = 1;
        for (const ValueRange range :
             {V_Neg10To10, readList<ValueRange>(outputs.module, CFG_FeatureVrgTypes)[1]}) {
            outputs.setRanges(range);
            EXPECT_EQ(module.WriteSamples(0, 1, nullptr, &value), Success);
            EXPECT_TRUE(outputs.carries(0, value));
        }

        // What the program itself has given to a channel of the same range stays.
        const uint32_t last = outputs.channels - 1;
        MapFuncPiece piece = constantCode(0);
        EXPECT_EQ(module.SetScaleTable(last, sizeof piece, &piece), Success);
        auto ranges = readList<ValueRange>(outputs.module, CFG_VrgTypeOfChannels);
        ranges[0] = V_Neg10To10;
        outputs.setList(CFG_VrgTypeOfChannels, ranges);
        EXPECT_EQ(module.WriteSamples(0, 1, nullptr, &value), Success);
        EXPECT_EQ(mapSize(module, last), sizeof piece);
    }
}

TEST(AoModule, FamiliesDifferInTheMapsOfChannelsThatDoNotExist)
{
    constexpr uint32_t kWrong = 64; // channel 0 where numbers wrap around
    constexpr uint32_t kOwn = sizeof(MapFuncPiece);
    constexpr ErrorCode kWarning = WarningParamOutOfRange;
    const struct {
        uint32_t product;
        bool wrongMeansLast;
        ErrorCode setWrong;
    } kCases[] = {
        {ProductKX679, true, kWarning},
        {ProductKX655, true, kWarning},
        {ProductKL236, true, kWarning},
        {ProductKL247B, true, kWarning},
        {ProductKL258BE, true, kWarning},
        {ProductKX693, true, ErrorParamOutOfRange},
        {ProductRV862, false, ErrorParamOutOfRange},
        {ProductRV302, false, ErrorParamOutOfRange},
        {ProductRV896, false, ErrorParamOutOfRange},
        {ProductKODA249, false, ErrorParamOutOfRange},
    };
    for (const auto& row : kCases) {
        OpenOutputs outputs(row.product);
        DaqAoModule& module = outputs.module;
        const uint32_t last = outputs.channels - 1;
        MapFuncPiece piece = constantCode(5);
        EXPECT_EQ(module.SetScaleTable(kWrong, kOwn, &piece), row.setWrong);
        EXPECT_EQ(mapSize(module, last) == kOwn, row.setWrong == kWarning);

        EXPECT_EQ(module.SetScaleTable(last, kOwn, &piece), Success);
        uint32_t size = 0;
        EXPECT_EQ(module.GetScaleTable(kWrong, size, nullptr), kWarning);
        EXPECT_EQ(size == kOwn, row.wrongMeansLast);
        size = kOwn - 1;
        EXPECT_EQ(module.GetScaleTable(kWrong, size, &piece), ErrorBufferTooSmall);
    }
}

TEST(AoModule, ANewRangeTakesOneChannelsMapAndPutsItsOutputToRest)
{
    for (const uint32_t product : allProducts()) {
        OpenOutputs outputs(product);
        outputs.setRanges(V_Neg10To10);
        outputs.write(1, 3);
        MapFuncPiece own = constantCode(5);
        EXPECT_EQ(outputs.module.SetScaleTable(1, sizeof own, &own), Success);
        auto ranges = readList<ValueRange>(outputs.module, CFG_VrgTypeOfChannels);
        for (const ValueRange range : readList<ValueRange>(outputs.module, CFG_FeatureVrgTypes)) {
            if (range == V_Neg10To10) {
                continue;
            }
            SCOPED_TRACE(range);
            outputs.module.SetScaleTable(0, sizeof own, &own);
            outputs.card.forgetRequests();
            ranges[0] = range;
            EXPECT_EQ(outputs.setList(CFG_VrgTypeOfChannels, ranges, NtfNow), Success);
            EXPECT_EQ(outputs.card.requests(IOCTL_DEV_TRIGGER_EVENT).size(), 1u);
            EXPECT_TRUE(outputs.carries(0, range == mA_4To20 ? 4 : 0));
            EXPECT_TRUE(outputs.carries(1, 3));
            const bool hasReference = range == V_ExternalRefBipolar || range == V_ExternalRefUnipolar;
            EXPECT_EQ(outputs.write(0, 4.5), hasReference ? ErrorFuncNotInited : Success);
            EXPECT_NE(mapSize(outputs.module, 0), sizeof own);
            EXPECT_EQ(mapSize(outputs.module, 1), sizeof own);
        }
    }
}

// The same range, written again, would leave it where it is.
TEST(AoModule, PutsAnOutputToRestThoughThatIsRefusedOnce)
{
    for (const uint32_t product : allProducts()) {
        OpenOutputs outputs(product);
        const auto ranges = readList<ValueRange>(outputs.module, CFG_FeatureVrgTypes);
        outputs.setRanges(ranges[1]);
        outputs.write(0, 3);
        outputs.card.answer(IOCTL_AO_WRITE_CH, [&, isFirst = true](const sim::Request& request) mutable {
            sim::Module& terminals = outputs.terminals;
            return std::exchange(isFirst, false) ? EIO : terminals.serve(request);
        });
        EXPECT_EQ(outputs.setRanges(ranges[0]), Success);
        EXPECT_TRUE(outputs.carries(0, 0));
    }
}

TEST(AoModule, TakesNoNewRangeDuringClockedOutput)
{
    for (const uint32_t product : kClockedProducts) {
        OpenOutputs outputs(product);
        outputs.setRanges(V_Neg10To10);
        void* ring = nullptr;
        ASSERT_EQ(outputs.module.BfdAoPrepare(2, ring), Success);
        static_cast<uint32_t*>(ring)[0] = 0x12345678;
        ASSERT_EQ(outputs.module.BfdAoRun(), Success);
        outputs.terminals.clocked.play(1);
        const uint32_t code = outputs.terminals.code(0);
        EXPECT_EQ(outputs.setRanges(V_Neg10To10), Success);
        EXPECT_EQ(outputs.setRanges(readList<ValueRange>(outputs.module, CFG_FeatureVrgTypes)[1]),
                  ErrorFuncBusy);
        EXPECT_EQ(outputs.terminals.code(0), code);
    }
}

TEST(AoModule, EachChannelCanHaveAReferenceOfItsOwn)
{
    for (const uint32_t product : {ProductKX679, ProductKX655, ProductKL236, ProductKL247B, ProductKL258BE}) {
        OpenOutputs outputs(product);
        outputs.setRanges(V_ExternalRefUnipolar);
        for (const double useless : {0.0, double(NAN), HUGE_VAL}) {
            EXPECT_EQ(outputs.setList(CFG_VrgExtRefValueOfChannels, std::vector(outputs.channels, useless)),
                      useless == 0 ? Success : WarningPropValueOutOfRange);
            EXPECT_EQ(outputs.write(0, 1), ErrorFuncNotInited) << useless;
        }

        std::vector<double> references = {12, 5, 4, 3};
        references.resize(outputs.channels);
        EXPECT_EQ(outputs.setList(CFG_VrgExtRefValueOfChannels, references, NtfNow),
                  WarningPropValueOutOfRange);
        EXPECT_EQ(readList<double>(outputs.module, CFG_VrgExtRefValueOfChannels), references);
        EXPECT_EQ(outputs.card.requests(IOCTL_DEV_TRIGGER_EVENT).size(), 1u);
        EXPECT_EQ(outputs.set(CFG_ExtRefValueForBipolar, -12.0), WarningPropValueOutOfRange);
        EXPECT_EQ(readProperty<double>(outputs.module, CFG_ExtRefValueForBipolar), -12);
        outputs.card.refuse(IOCTL_AO_SET_CH);
        EXPECT_EQ(outputs.set(CFG_ExtRefValueForUnipolar, 9.0), ErrorDeviceIoTimeOut);
        for (uint32_t channel = 0; channel < outputs.channels; channel++) {
            outputs.terminals.connectReference(channel, references[channel]);
            outputs.write(channel, 2);
            EXPECT_TRUE(outputs.carries(channel, 2));
        }
    }
    EXPECT_EQ(OpenOutputs(ProductRV896).set(CFG_ExtRefValueForBipolar, 5.0), ErrorPropNotSpted);
}

TEST(AoModule, AChannelWithAnUnknownGainCodeTakesRawSamplesAlone)
{
    OpenOutputs outputs(ProductRV896);
    outputs.card.block.set<uint8_t>(42 + 1, 9);
    EXPECT_THAT(readList<ValueRange>(outputs.module, CFG_VrgTypeOfChannels),
                ElementsAre(V_0To5, V_OMIT, V_0To5, V_0To5));
    double values[] = {1, 1};
    EXPECT_EQ(outputs.module.WriteSamples(0, 2, nullptr, values), ErrorFuncNotInited);
    EXPECT_TRUE(outputs.card.requests(IOCTL_AO_WRITE_CH).empty());
    uint32_t size = 0;
    EXPECT_EQ(outputs.module.GetScaleTable(1, size, nullptr), ErrorFuncNotInited);
    EXPECT_EQ(outputs.module.SetScaleTable(1, 0, nullptr), ErrorFuncNotInited);
    uint32_t raw = 77;
    EXPECT_EQ(outputs.module.WriteSamples(1, 1, &raw, nullptr), Success);
    EXPECT_EQ(outputs.terminals.code(1), 77u);
    EXPECT_EQ(outputs.write(0, 1), Success);
}

TEST(AoModule, CalibratedMapsHitTheirPointsAndStayWithinTheCodes)
{
    for (uint16_t gainCode = 0xF000; gainCode < 0xF040; gainCode += 7) {
        OpenOutputs outputs(ProductKODA249);
        outputs.setRanges(V_0To10);
        outputs.card.block.set<uint16_t>(68, 0x8000);
        outputs.card.block.set<uint16_t>(70, gainCode);
        outputs.module.SetScaleTable(0, 0, nullptr);
        outputs.write(0, 5);
        EXPECT_EQ(outputs.card.requests(IOCTL_AO_WRITE_CH).back().get<uint32_t>(8), 0x80000000u);
    }
    OpenOutputs outputs(ProductKX693);
    outputs.card.block.set<uint16_t>(112, 32000); // so low that -10 V would have a code below 0
    outputs.module.SetScaleTable(0, 0, nullptr);
    outputs.write(0, -10);
    EXPECT_EQ(outputs.terminals.code(0), 0u);
}

TEST(AoModule, CardsWriteTheirRegistersInOrder)
{
    using Write = std::pair<uint32_t, uint32_t>;
    // clang-format off
    const std::pair<uint32_t, std::vector<Write>> kCases[] = {
        {ProductKX679, {{0x210, 0}, {0x000, 0xFF00}, {0x21C, 0}, {0x234, 1}, {0x264, 0}, {0x260, 0},
                        {0x278, 0x12345678}, {0x274, 0x9ABCDEF1}, {0x230, 0xCCCCFEFF}}},
        {ProductKX655, {{0x200, 0}, {0x210, 0}, {0x000, 0xF00}, {0x21C, 0}, {0x234, 1}, {0x260, 0}, {0x264, 0},
                        {0x278, 0x12345678}, {0x274, 0x9ABCDEF1}, {0x230, 0xCCCCFEFE}, {0x200, 1}}},
        {ProductKL236,   {{0x2F8, 0x12300000}, {0x2F4, 0x9AB00000}}},
        {ProductKL247B,  {{0x2EE, 0x1234}, {0x2EA, 0x9ABC}}},
        {ProductKL258BE, {{0x160, 0x12300000}, {0x154, 0x9AB00000}}},
        {ProductKX693L,  {{0x1CE, 0x1234}, {0x156, 0x9ABC}, {0x254, 0xFFFFFFFF}, {0x254, 0xFFFFFFFE}}},
    };
    // clang-format on
    for (const auto& [product, expected] : kCases) {
        std::vector<Write> writes;
        OpenOutputs outputs(product);
        outputs.card.registers.set(0x230, 0xFFFFFFFE);
        outputs.card.registers.set(0x254, 0xFFFFFFFE);
        for (uint32_t offset = 0; offset < 0x400; offset += 2) {
            outputs.card.registers.onWrite(
                offset, [&, offset](uint32_t value) { writes.emplace_back(offset, value); });
        }
        uint32_t raw[] = {0x12345678, 0x9ABCDEF1};
        EXPECT_EQ(outputs.module.WriteSamples(outputs.channels - 1, 2, raw, nullptr), Success);
        EXPECT_THAT(writes, ElementsAreArray(expected));
    }
}

TEST(AoModule, RangesSurviveAReplug)
{
    for (const uint32_t product : {ProductRV302, ProductRV318, ProductRV862, ProductRV896, ProductKODA249}) {
        OpenOutputs outputs(product);
        const ValueRange range = product == ProductRV862 ? V_Neg1To1 : V_Neg5To5;
        outputs.setRanges(range);
        outputs.unplug();
        EXPECT_THAT(readList<ValueRange>(outputs.module, CFG_VrgTypeOfChannels), Each(range));
        EXPECT_EQ(outputs.write(0, 0.5), ErrorDeviceIoTimeOut);

        outputs.replug();
        EXPECT_THAT(readList<ValueRange>(outputs.module, CFG_VrgTypeOfChannels), Each(range));
        EXPECT_TRUE(outputs.carries(0, 0));
        EXPECT_EQ(outputs.write(1, -0.5), Success);
        EXPECT_TRUE(outputs.carries(1, -0.5));
    }
}

TEST(AoModule, ARangeThatSomebodyElseHasSetSurvivesAReplug)
{
    OpenOutputs outputs(ProductRV896, ModeWriteShared);
    const OpenDevice other(outputs.card, ModeWriteShared);
    outputs.setRanges(V_Neg5To5);
    outputs.unplug();
    EXPECT_EQ(other->OnDeviceStateChanged(kDeviceRemoved), Success);
    outputs.replug();
    EXPECT_EQ(other->OnDeviceStateChanged(kDevicePresent), Success);
    EXPECT_THAT(readList<ValueRange>(outputs.module, CFG_VrgTypeOfChannels), Each(V_Neg5To5));
}

TEST(AoModule, AReplugLeavesItsRangesToAProgramThatPlaysAgain)
{
    OpenOutputs outputs(ProductRV896, ModeWriteShared);
    const OpenDevice other(outputs.card, ModeWriteShared);
    outputs.unplug();
    EXPECT_EQ(other->OnDeviceStateChanged(kDeviceRemoved), Success);
    outputs.replug();
    outputs.setRanges(V_Neg5To5);
    void* ring = nullptr;
    ASSERT_EQ(outputs.module.BfdAoPrepare(2, ring), Success);
    ASSERT_EQ(outputs.module.BfdAoRun(), Success);
    EXPECT_EQ(other->OnDeviceStateChanged(kDevicePresent), Success);
    EXPECT_THAT(readList<ValueRange>(outputs.module, CFG_VrgTypeOfChannels), Each(V_Neg5To5));
}

TEST(AoModule, MapsFollowAModuleThatComesBackChanged)
{
    {
        OpenOutputs outputs(ProductRV896);
        outputs.setRanges(V_Neg10To10);
        outputs.unplug();
        outputs.card.refuse(IOCTL_AO_SET_CH);
        outputs.replug();
        EXPECT_EQ(outputs.write(0, 2), Success);
        EXPECT_TRUE(outputs.carries(0, 2));
    }
    struct Recalibrated : sim::BackEnd {
        sim::CodePair keptOutputCodes(uint32_t, const sim::Range&, sim::CodePair factory) const override
        {
            return {0x8123, factory.high};
        }
    } recalibrated;
    OpenOutputs outputs(ProductKODA249);
    outputs.setRanges(V_Neg10To10);
    MapFuncPiece flat = {.Size = sizeof flat, .Degree = 1, .UpperLimit = 10, .Coef = {0x12340000, 0}};
    EXPECT_EQ(outputs.module.SetScaleTable(1, sizeof flat, &flat), Success);
    outputs.unplug();
    outputs.terminals.backEnd = &recalibrated;
    outputs.replug();
    outputs.write(0, 0);
    outputs.write(1, 0);
    EXPECT_EQ(outputs.terminals.code(0), 0x8123u);
    EXPECT_EQ(outputs.terminals.code(1), 0x1234u) << "a program's own map stays";
}

TEST(AoModule, WithoutAClockThereIsNothingToPrepareOrToReset)
{
    for (const uint32_t product : kUnclockedProducts) {
        OpenOutputs outputs(product);
        outputs.write(0, 2);
        void* ring = nullptr;
        HANDLE event = nullptr;
        EXPECT_EQ(outputs.module.BfdAoPrepare(8, ring), ErrorFuncNotSpted);
        EXPECT_EQ(outputs.module.EventGetHandle(EvtBufferedAoStopped, event), ErrorFuncNotSpted);
        EXPECT_EQ(outputs.set(CFG_ScanChannelCount, 1), ErrorPropNotSpted);
        const bool refusesReset = outputs.card.family.driver == std::string("zelkx693");
        EXPECT_EQ(outputs.device->Reset(1), refusesReset ? ErrorFuncNotSpted : Success);
        EXPECT_TRUE(outputs.carries(0, 2));
    }
}

TEST(AoModule, TellsOfEachFailureOfTheMachineAndWorksAfterIt)
{
    sweepModules<DaqAoModule>([](DaqAoModule& module, sim::Card& card, MachineFault& fault) {
        sim::AnalogOutput& terminals = *card.module<sim::AnalogOutput>();
        const bool clocked = terminals.model().clocked.state != 0;
        std::vector ranges(terminals.channels(), V_Neg10To10);
        uint32_t size = uint32_t(ranges.size() * sizeof ranges[0]);
        double value = -4;
        void* ring = nullptr;
        HANDLE event = nullptr;
        const auto scene = [&] {
            bool failed = module.PropAccess(CFG_VrgTypeOfChannels, size, ranges.data(), 0) ||
                          module.WriteSamples(0, 1, nullptr, &value);
            if (clocked && !failed) {
                failed = module.BfdAoPrepare(8, ring) || module.BfdAoScaleData(&value, ring, 1, nullptr) ||
                         module.EventGetHandle(EvtBufferedAoStopped, event) || module.BfdAoRun() ||
                         module.BfdAoStop(StopAtOnce);
            }
            return failed;
        };
        fault.arm();
        const bool failed = scene();
        fault.disarm();
        if (fault.request() != IOCTL_DEV_REGISTER_EVENT) { // it is made again
            EXPECT_EQ(failed, fault.failed() != MachineFault::None) << fault.description();
        }
        module.BfdAoRelease();
        EXPECT_FALSE(scene()) << "after " << fault.description();
        EXPECT_NEAR(terminals.value(0), value, 0.01);
    });
}

} // namespace
