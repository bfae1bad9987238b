// What each kind of card makes of the settings of its analog inputs: tables with a row for each case.
#include <gmock/gmock.h>

#include <bit>
#include <future>
#include <thread>

#include "tests/analog_input/open_inputs.h"

using testing::DoubleNear;
using testing::ElementsAre;

namespace {

// ---------------------------------------------------------------------------------------------

// The rate that a program gets for the one that it asks for, and the word that sets the card's clock.
TEST(CardSettings, Rates)
{
    const struct {
        uint32_t product;
        uint32_t channels;
        double asked;
        double rate;
        uint32_t clockWord; // its offset in the settings
        uint32_t divider;
        ErrorCode result = Success;
    } cases[] = {
        {ProductKX679, 1, 1.5, 1.5, 40, 66666665},
        {ProductKX679, 2, 2e6, 500e3, 40, 99, WarningPropValueOutOfRange},
        {ProductKX679H, 1, 5e6, 5e6, 40, 19},
        {ProductKX655, 1, 2e6, 800e3, 40, 124, WarningPropValueOutOfRange},
        {ProductKL236, 2, 600e3, 500e3, 28, 39, WarningPropValueOutOfRange},
        {ProductKL236, 3, 600e3, 1e6 / 3, 28, 39, WarningPropValueOutOfRange},
        {ProductKL247B, 1, 600e3, 500e3, 28, 79, WarningPropValueOutOfRange},
        {ProductKL247H, 1, 600e3, 40e6 / 66, 28, 65},
        {ProductKL980UBE, 4, 1e6, 125e3, 28, 79, WarningPropValueOutOfRange},
        {ProductKX648, 4, 1000, 1000, 28, 24999},
        {ProductKX648, 3, 100e3, 100100.1001, 28, 332},
        {ProductKX634, 1, 500, 1000.0000657, 36, 14660156, WarningPropValueOutOfRange},
        {ProductKX634, 1, 10e3, 10000.0001, 36, 73300776},
        {ProductKX634, 1, 128e3, 128e3, 36, 117281241},
        {ProductKX621, 1, 100e3, 100000.00002, 32, 549755814},
        {ProductKX621, 1, 50, 100.0000001, 32, 281474977, WarningPropValueOutOfRange},
        {ProductNM527, 1, 30e6, 20e6, 28, 0, WarningPropValueOutOfRange},
        {ProductNM527, 4, 1000, 1000, 28, 19999},
        {ProductKX606A, 1, 2e6, 1e6, 24, 39, WarningPropValueOutOfRange},
        {ProductRV302, 8, 1e6, 10e6 / 8 / 66, 28, 66, WarningPropValueOutOfRange},
        {ProductRV318, 8, 1e6, 25e3, 28, 50, WarningPropValueOutOfRange},
        {ProductRV862, 1, 500, 1000.0000657, 36, 14660156, WarningPropValueOutOfRange},
        {ProductRV862, 1, 192e3, 192e3, 36, 87960931},
        {ProductRV874, 8, 30e3, 25e3, 28, 200, WarningPropValueOutOfRange},
        {ProductRV874, 99, 30e3, 25e3, 28, 200, WarningPropValueOutOfRange}, // it has 8
        {ProductKODA214, 1, 500, 1000, 16, 5, WarningPropValueOutOfRange},
        {ProductKODA214, 1, 2500, 2000, 16, 13},
        {ProductKODA214, 1, 200e3, 256e3, 24, 64},
        {ProductKODA226, 1, 0.01, 0.02, 16, 2500000000, WarningPropValueOutOfRange},
        {ProductKODA238, 4, 60e3, 50e3, 16, 1000, WarningPropValueOutOfRange},
        {ProductKODA253, 4, 300e3, 50e6 / 166, 16, 166},
        {ProductRV862, 1, 8e3, 8000.000048, 32, 64}, // the rate made lies in the next band
        {ProductRV862, 1, 128e3, 128000.0003, 28, 4},
        {ProductKX634, 1, 32e3, 32000.0002, 28, 8},
        {ProductKX621, 1, 25600, 25600, 36, 0},
        {ProductKX970, 2, 1e6, 1e6, 0x14, 50},
        {ProductKX970, 4, 60e6, 50e6, 0x14, 1, WarningPropValueOutOfRange},
    };
    for (const auto& row : cases) {
        OpenInputs card(row.product);
        SCOPED_TRACE(std::string(card.m_card.product.name) + " " + std::to_string(row.asked));
        card.set(CFG_ScanChannelCount, row.channels);
        EXPECT_EQ(card.set(CFG_ConvertClockRatePerChannel, row.asked, UpdHW), row.result);
        EXPECT_NEAR(card.get<double>(CFG_ConvertClockRatePerChannel), row.rate, row.rate * 2e-8);
        EXPECT_EQ(card.sent<uint32_t>(row.clockWord), row.divider);
        const double told = card.get<double>(CFG_ConvertClockRatePerChannel);
        EXPECT_EQ(card.set(CFG_ConvertClockRatePerChannel, told), Success);
    }
}

// Its pulses are not divided, and only the program knows how fast they come.
TEST(CardSettings, RatesOfAClockFromOutside)
{
    const std::pair<uint32_t, SignalDrop> cases[] = {
        {ProductKX679, SignalExternalClock},  {ProductKL236, SignalExternalClock},
        {ProductKX648, SignalExternalClock},  {ProductNM527, SignalAuxiliaryClock},
        {ProductKODA238, SignalChassisLine0}, {ProductKX634, SignalExternalClock},
    };
    for (const auto& [product, source] : cases) {
        OpenInputs card(product);
        SCOPED_TRACE(card.m_card.product.name);
        ASSERT_EQ(card.set(CFG_ConvertClockSource, source), Success);
        for (const double rate : {12345.6, 0.001}) { // slower than each card's own clock
            EXPECT_EQ(card.set(CFG_ConvertClockRatePerChannel, rate, UpdHW), Success);
            EXPECT_EQ(card.get<double>(CFG_ConvertClockRatePerChannel), rate);
        }
        EXPECT_EQ(card.set(CFG_ConvertClockRatePerChannel, -1.0, UpdHW), WarningPropValueOutOfRange);
        EXPECT_GT(card.get<double>(CFG_ConvertClockRatePerChannel), 0);
    }
}

// The ring that a driver makes when the program leaves its size to it.
TEST(CardSettings, RingSizes)
{
    const struct {
        uint32_t product;
        uint32_t channels;
        double rate;
        uint32_t sectionLength;
        uint32_t sectionCount;
        uint32_t cycles;
        uint32_t samples;
    } cases[] = {
        {ProductKX679, 1, 1000, 1024, 0, 1, 4096},       {ProductKX679, 16, 1e6, 1024, 0, 1, 1015808},
        {ProductKX679, 4, 1000, 100, 3, 1, 1200},        {ProductKL236, 4, 1000, 1024, 0, 1, 8192},
        {ProductKL980UBE, 1, 10, 16, 0, 1, 4096},        {ProductKL980UBE, 3, 1000, 1000, 2, 1, 6000},
        {ProductKX648, 1, 1000, 1024, 0, 0, 8192},       {ProductKX634, 8, 1000, 0, 0, 1, 16384},
        {ProductKX634, 8, 1000, 1024, 0, 0, 32768},      {ProductKX606A, 4, 1000, 1024, 0, 0, 16384},
        {ProductKX606A, 1, 10, 16, 0, 0, 8192},          {ProductKX606A, 1, 10, 16, 0, 1, 4096},
        {ProductNM527, 1, 1000, 1024, 0, 0, 81920},      {ProductKX621, 2, 1000, 1024, 0, 1, 4096},
        {ProductKX621, 8, 216e3, 1024, 0, 0, 3440640},   {ProductRV302, 4, 1000, 1024, 0, 1, 16384},
        {ProductRV862, 4, 1000, 0, 0, 0, 8192},          {ProductRV874, 1, 1000, 1024, 10, 1, 10240},
        {ProductKODA214, 4, 256e3, 1024, 0, 1, 1024000}, {ProductKODA214, 1, 1000, 1024, 0, 0, 4096},
        {ProductKX970, 1, 1e5, 1000, 0, 0, 200000},      {ProductKX970, 2, 1000, 1001, 2, 0, 8032},
        {ProductKX970, 1, 1e5, 100, 2, 50, 10000},       {ProductKX679, 1, NAN, 1024, 0, 1, 1000448},
    };
    for (const auto& row : cases) {
        OpenInputs card(row.product);
        SCOPED_TRACE(std::string(card.m_card.product.name) + " " + std::to_string(row.samples));
        card.set(CFG_ScanChannelCount, row.channels);
        card.set(CFG_ConvertClockRatePerChannel, row.rate);
        card.set(CFG_RecordSectionLength, row.sectionLength);
        card.set(CFG_RecordSectionCount, row.sectionCount);
        card.set(CFG_RecordCycles, row.cycles);
        uint32_t samples = 0;
        void* ring = nullptr;
        EXPECT_EQ(card.m_inputs.BfdAiPrepare(samples, ring), Success);
        EXPECT_EQ(samples, row.samples);
    }
}

TEST(CardSettings, AShorterRingWhenMemoryIsShort)
{
    OpenInputs card(ProductKL236);
    card.set(CFG_ScanChannelCount, 4u);
    card.set(CFG_ConvertClockRatePerChannel, 250e3);
    card.m_card.module<sim::AnalogInput>()->clocked.longestRing = 100'000;
    uint32_t samples = 0;
    void* ring = nullptr;
    EXPECT_EQ(card.m_inputs.BfdAiPrepare(samples, ring), Success);
    EXPECT_THAT(samples, testing::AllOf(testing::Gt(50'000u), testing::Le(100'000u)));
    EXPECT_EQ(samples % 4096, 0u);

    samples = 0x40000000; // its bytes don't fit into 32 bits
    EXPECT_EQ(card.m_inputs.BfdAiPrepare(samples, ring), ErrorMemoryNotEnough);
    EXPECT_EQ(card.m_inputs.BfdAiStart(), ErrorFuncNotInited);
}

TEST(CardSettings, RingsOfTheNm527)
{
    OpenInputs card(ProductNM527);
    card.set(CFG_RecordCycles, 0u);
    card.set(CFG_RecordSectionCount, 1u);
    card.simulated().clocked.longestRing = 20'000;
    EXPECT_EQ(card.prepare(), Success);
    EXPECT_EQ(card.m_ringLength, 19 * 1024u);

    card.simulated().clocked.longestRing = UINT32_MAX;
    card.set(CFG_ConvertClockRatePerChannel, 100e3);
    card.set(CFG_RecordSectionLength, 100u);
    card.set(CFG_TriggerSource, SignalExternalTrigger0);
    card.set(CFG_TriggerAction, TriggerStops);
    EXPECT_EQ(card.prepare(), Success);
    EXPECT_EQ(card.m_ringLength, 1024 * 2048u);
}

// One section 20 times does not fit, nor 10 times in the second round; 6 times does.
TEST(CardSettings, TheNm527BeginsAgainWithFewerRepeats)
{
    OpenInputs card(ProductNM527);
    card.set(CFG_RecordCycles, 0u);
    card.simulated().clocked.longestRing = 7000;
    EXPECT_EQ(card.prepare(), Success);
    EXPECT_EQ(card.m_ringLength, 6 * 1024u);

    card.simulated().clocked.longestRing = 2000;
    EXPECT_EQ(card.prepare(), ErrorMemoryNotEnough);
}

TEST(CardSettings, NoRepeatsOnAnRv874WithoutALimitForThem)
{
    OpenInputs module(ProductRV874, ModeWrite, [](sim::Card& fresh) { fresh.block.set(104 + 40, 0u); });
    module.set(CFG_ConvertClockRatePerChannel, 200e3);
    module.set(CFG_RecordSectionLength, 100u);
    module.set(CFG_RecordSectionCount, 1u);
    EXPECT_EQ(module.prepare(), Success);
    EXPECT_EQ(module.m_ringLength, 100u);
}

TEST(CardSettings, TheKx606KeepsItsRing)
{
    OpenInputs card(ProductKX606A);
    ASSERT_EQ(card.prepare(4000), Success);
    auto* const ring = static_cast<uint32_t*>(card.m_ring);
    card.m_inputs.BfdAiRelease();
    ring[3999] = 7;
    ASSERT_EQ(card.prepare(1000), Success);
    EXPECT_EQ(card.m_ring, ring);
    EXPECT_EQ(ring[3999], 7u);
}

TEST(CardSettings, TheLongestRecordOfTheKx606)
{
    OpenInputs card(ProductKX606A);
    card.set(CFG_ScanChannelCount, 16u);
    card.set(CFG_RecordSectionLength, 100'000u);
    card.set(CFG_RecordSectionCount, 100u);
    uint32_t samples = 0;
    void* ring = nullptr;
    EXPECT_EQ(card.m_inputs.BfdAiPrepare(samples, ring), ErrorDataLenExceedLimit);
}

TEST(CardSettings, OneTwoFourOrEightChannelsOfTheNm527)
{
    OpenInputs card(ProductNM527);
    EXPECT_EQ(card.set(CFG_ScanChannelCount, 3u, UpdHW), WarningPropValueConflict);
    EXPECT_EQ(card.get<uint32_t>(CFG_ScanChannelCount), 2u);
    EXPECT_EQ(card.sent<uint32_t>(8), 2u);
    EXPECT_EQ(card.sent<uint32_t>(12), 0x3u);
    card.set(CFG_ScanChannelStart, 2u);
    EXPECT_EQ(card.set(CFG_ScanChannelCount, 8u, UpdHW), WarningPropValueOutOfRange);
    EXPECT_EQ(card.sent<uint32_t>(12), 0x3Cu);

    EXPECT_EQ(card.set(CFG_RecordSectionLength, 1001u, UpdHW), WarningPropValueConflict);
    EXPECT_EQ(card.sent<uint32_t>(32), 1004u);
    EXPECT_EQ(card.sent<uint32_t>(36), 1001u);
    EXPECT_EQ(card.get<uint32_t>(CFG_RecordSectionLength), 1004u);

    // Of three enabled channels it takes the first two.
    EXPECT_EQ(card.setList(CFG_ScanEnabledChannels, std::vector<uint8_t>{0, 0, 1, 0, 1, 0, 1, 0}, UpdHW),
              WarningPropValueConflict);
    EXPECT_EQ(card.sent<uint32_t>(8), 2u);
    EXPECT_EQ(card.sent<uint32_t>(12), 0x54u);
}

// ---------------------------------------------------------------------------------------------

// A comparator's code is what the converter makes of the same voltage, cut to as many bits.
TEST(CardSettings, TriggerLevels)
{
    const struct {
        uint32_t product;
        uint32_t levelCode; // its offset in the settings
        uint32_t bits;
        uint32_t source; // the inputs' second channel, where it can be one
        uint32_t shift = 0;
    } cases[] = {
        {ProductKX679, 80, 16, SignalAnalogTrigger0},
        {ProductKX655, 80, 12, SignalAnalogTrigger0},
        {ProductKL236, 64, 8, SignalAnalogTrigger0},
        {ProductKX634, 72, 24, SignalAnalogInput0 + 1},
        {ProductKX648, 64, 18, SignalAnalogInput0 + 1},
        {ProductKX606A, 60, 18, SignalAnalogInput0 + 1},
        {ProductNM527, 68, 14, SignalAnalogInput0 + 1},
        {ProductKX621, 72, 24, SignalAnalogInput0 + 1},
        {ProductRV862, 72, 24, SignalAnalogInput0 + 1},
        {ProductKODA214, 68, 24, SignalAnalogInput0 + 1, 8},
        {ProductKODA253, 68, 16, SignalAnalogInput0 + 1, 16},
        {ProductKX970, 124, 16, SignalAnalogInput0 + 1},
    };
    for (const auto& row : cases) {
        OpenInputs card(row.product);
        SCOPED_TRACE(card.m_card.product.name);
        const uint32_t codeMask = card.get<uint32_t>(CFG_FeatureDataMask);
        const uint32_t unusedBits = uint32_t(std::bit_width(codeMask)) - row.bits;
        const double step = std::max(1.0, ldexp(1, int(row.bits) - std::popcount(codeMask)));
        const auto known = card.list<ValueRange>(CFG_FeatureVrgTypes);
        for (ValueRange range :
             row.source == SignalAnalogTrigger0 ? std::vector<ValueRange>{V_Neg10To10} : known) {
            card.setList(CFG_VrgTypeOfChannels, std::vector<ValueRange>(card.m_channels, range));
            const Limits limits = limitsOf(range);
            ASSERT_EQ(card.set(CFG_TriggerSource, row.source), Success);
            for (double part : {0.25, 0.5, 0.9}) {
                card.m_card.module<sim::AnalogInput>()->connect(1, sim::constant(limits.at(part)));
                uint32_t sample = 0;
                card.m_inputs.ReadSamples(1, 1, &sample, nullptr);
                EXPECT_EQ(card.set(CFG_TriggerSourceLevel, limits.at(part), UpdHW), Success);
                const uint32_t code = card.sent<uint32_t>(row.levelCode) >> row.shift;
                EXPECT_NEAR(double(code), (sample & codeMask) >> unusedBits, step);
                EXPECT_NEAR(card.get<double>(CFG_TriggerSourceLevel), limits.at(part),
                            limits.span() / (1 << row.bits) * 2);
            }
            EXPECT_EQ(card.set(CFG_TriggerSourceLevel, 100.0, UpdHW), WarningPropValueOutOfRange);
            EXPECT_EQ(card.sent<uint32_t>(row.levelCode), ((1u << row.bits) - 1) << row.shift);
            EXPECT_EQ(card.set(CFG_TriggerSourceLevel, -100.0, UpdHW), WarningPropValueOutOfRange);
            EXPECT_EQ(card.sent<uint32_t>(row.levelCode), 0u);
        }

        // The range may change between two runs.
        card.set(CFG_TriggerSourceLevel, 0.05);
        ASSERT_EQ(card.prepare(4096), Success);
        card.setList(CFG_VrgTypeOfChannels, std::vector<ValueRange>(card.m_channels, known.front()));
        ASSERT_EQ(card.m_inputs.BfdAiStart(), Success);
        const uint32_t code = card.sent<uint32_t>(row.levelCode);
        card.m_inputs.BfdAiStop();
        card.set(CFG_TriggerSourceLevel, 0.05, UpdHW);
        EXPECT_EQ(code, card.sent<uint32_t>(row.levelCode));
    }
}

TEST(CardSettings, TriggerHysteresis)
{
    const struct {
        uint32_t product;
        uint32_t code; // its offset in the settings
        double hysteresis;
        uint32_t expected;
        ErrorCode result = Success;
    } cases[] = {
        {ProductKX679, 84, 0.00197, 255},
        {ProductKX634, 76, 0.0039, 65535},
        {ProductKX621, 76, 0.5, 8388608},
        {ProductNM527, 72, 0.0039, 63},
        {ProductKX648, 68, 0.1, 1023, WarningPropValueOutOfRange},
        {ProductKX606A, 64, 0.1, 1023, WarningPropValueOutOfRange},
        {ProductRV862, 76, 0.0039, 65535},
        {ProductKODA214, 72, 0.1, 0xFFFF0000, WarningPropValueOutOfRange},
        {ProductKODA253, 72, 0.1, 0xFF000000, WarningPropValueOutOfRange},
        {ProductKX970, 136, 0.0125, 128},
    };
    for (const auto& row : cases) {
        OpenInputs card(row.product);
        SCOPED_TRACE(card.m_card.product.name);
        card.set(CFG_TriggerSource, SignalAnalogInput0); // where channels are sources
        EXPECT_EQ(card.set(CFG_TriggerHysteresisIndex, row.hysteresis, UpdHW), row.result);
        EXPECT_EQ(card.sent<uint32_t>(row.code), row.expected);
    }
}

// A kernel driver may leave them at 0, which is no connection of these inputs.
TEST(CardSettings, OfOneChannelAreTakenWhenNobodyHasSetTheOthers)
{
    OpenInputs card(ProductKX621);
    const uint32_t connections = card.simulated().model().settings[0];
    memset(card.m_card.block.at(connections, card.m_channels), 0, card.m_channels);
    std::vector<AiSignalType> types(card.m_channels);
    types.back() = ConnectionPseudoDifferential;
    EXPECT_EQ(card.setList(CFG_ConnectionTypeOfChannels, types), Success);
    EXPECT_EQ(card.list<AiSignalType>(CFG_ConnectionTypeOfChannels), types);
}

// What a card makes of a value at or beyond its bounds.
TEST(CardSettings, Bounds)
{
    const struct {
        uint32_t product;
        PropertyId id;
        double written;
        ErrorCode result;
        double read;
    } cases[] = {
        {ProductKX655, CFG_TriggerHysteresisIndex, 0.5, WarningPropValueOutOfRange, 0.5}, // as it was sent
        {ProductKX679, CFG_TriggerHysteresisIndex, 0.5, WarningPropValueOutOfRange, 0.00197},
        {ProductNM527, CFG_TriggerHysteresisIndex, 0, Success, 0},
        {ProductKX679, CFG_ScanClockRate, 1e6, WarningPropValueOutOfRange, 1e6},
        {ProductKX655, CFG_ScanClockRate, 800e3, Success, 800e3},
        {ProductKODA214, CFG_TriggerSourceLevel, 2, Success, 2}, // its source is no channel
    };
    for (const auto& row : cases) {
        OpenInputs card(row.product);
        SCOPED_TRACE(card.m_card.product.name);
        EXPECT_EQ(card.set(row.id, row.written, UpdHW), row.result);
        EXPECT_EQ(card.get<double>(row.id), row.read);
    }
}

// A map is that of the channel that the program names, also behind a differential pair, which has one for
// both of its channels.
TEST(CardSettings, MapsAndDifferentialPairs)
{
    for (uint32_t product : {ProductKX679, ProductKX655, ProductRV318, ProductKL236}) {
        OpenInputs card(product);
        SCOPED_TRACE(card.m_card.product.name);
        std::vector types(card.m_channels, ConnectionSingleEnded);
        types[2] = types[3] = ConnectionDifferential;
        ASSERT_EQ(card.setList(CFG_ConnectionTypeOfChannels, types), Success);
        for (const auto& [channel, value] : {std::pair(3u, 7.0), std::pair(4u, 8.0)}) {
            MapFuncPiece own = {sizeof own, 1, 1e10, {value, 0}};
            EXPECT_EQ(card.m_inputs.SetScaleTable(channel, sizeof own, &own), Success);
            uint32_t size = sizeof own;
            own = {};
            EXPECT_EQ(card.m_inputs.GetScaleTable(channel, size, &own), Success);
            EXPECT_EQ(own.Coef[0], value);
        }
        std::array<double, 3> values;
        EXPECT_EQ(card.m_inputs.ReadSamples(2, 3, nullptr, values.data()), Success);
        EXPECT_THAT(values, ElementsAre(7, 8, DoubleNear(0, 0.01)));
    }
}

// Which channel's map a program gets when it asks for one beyond the channels.
TEST(CardSettings, MapsOfChannelsThatDoNotExist)
{
    const struct {
        uint32_t product;
        uint32_t asked;
        uint32_t given;
    } cases[] = {{ProductKX679, 18, 2}, {ProductRV318, 40, 15}, {ProductKL236, 18, 2}};
    for (const auto& row : cases) {
        OpenInputs card(row.product);
        SCOPED_TRACE(card.m_card.product.name);
        MapFuncPiece piece = {sizeof piece, 1, 1e10, {7, 0}};
        ASSERT_EQ(card.m_inputs.SetScaleTable(row.given, sizeof piece, &piece), Success);
        piece = {};
        uint32_t size = sizeof piece;
        EXPECT_EQ(card.m_inputs.GetScaleTable(row.asked, size, &piece), WarningParamOutOfRange);
        EXPECT_EQ(piece.Coef[0], 7);
    }
}

// An acquisition that a trigger ends runs without end until then.
TEST(CardSettings, StopTriggers)
{
    for (uint32_t product : {ProductKX679, ProductKL236, ProductKX634, ProductNM527, ProductKX606A,
                             ProductKX621, ProductRV862, ProductKODA214, ProductKODA238}) {
        OpenInputs card(product);
        SCOPED_TRACE(card.m_card.product.name);
        const auto modeOfStart = [&] {
            uint32_t samples = 1000;
            void* ring = nullptr;
            card.m_inputs.BfdAiPrepare(samples, ring);
            card.m_inputs.BfdAiStart();
            const uint32_t mode = card.m_card.requests(IOCTL_FAI_EXEC).back().get<uint32_t>(4);
            card.m_inputs.BfdAiStop();
            return mode;
        };
        card.set(CFG_RecordSectionCount, 5u);
        EXPECT_EQ(modeOfStart(), 1u);
        card.set(CFG_TriggerSource, card.list<uint32_t>(CFG_FeatureTriggerSources).at(1));
        card.set(CFG_TriggerAction, TriggerStops);
        EXPECT_EQ(modeOfStart(), 2u);
    }
}

// Every reading belongs to one range or the other, also while the card settles.
TEST(CardSettings, ChangeWhileAnotherThreadReads)
{
    OpenInputs card(ProductKX634);
    card.m_card.module<sim::AnalogInput>()->connect(3, sim::constant(0.5));
    const std::jthread reader([&](std::stop_token stop) {
        while (!stop.stop_requested()) {
            double value = 0;
            EXPECT_EQ(card.m_inputs.ReadSamples(3, 1, nullptr, &value), Success);
            EXPECT_NEAR(value, 0.5, 0.001);
        }
    });
    for (uint32_t round = 0; round < 200; round++) {
        const ValueRange range = round % 2 == 0 ? V_Neg1To1 : V_Neg10To10;
        EXPECT_EQ(card.setList(CFG_VrgTypeOfChannels, std::vector<ValueRange>(8, range)), Success);
        EXPECT_EQ(card.set(CFG_TriggerSourceLevel, 0.5, UpdHW), Success);
    }
}

// While the hardware settles, another thread waits for the device.
TEST(CardSettings, NothingComesBetweenTheStepsOfAnOperation)
{
    using Operation = ErrorCode (*)(OpenInputs&);
    const Operation read = [](OpenInputs& card) {
        double value;
        return card.m_inputs.ReadSamples(5 % card.m_channels, 1, nullptr, &value);
    };
    const Operation prepare = [](OpenInputs& card) { return card.prepare(4096); };
    const Operation start = [](OpenInputs& card) { return card.m_inputs.BfdAiStart(); };
    const std::pair<uint32_t, std::vector<Operation>> cases[] = {
        {ProductKX679, {read}},
        {ProductRV862, {prepare}},
        {ProductKX634, {prepare}},
        {ProductKODA214, {prepare}},
        {ProductKX621, {prepare, read, start}},
        {ProductKX970, {prepare, read, start}},
    };
    for (const auto& [product, operations] : cases) {
        OpenInputs card(product);
        SCOPED_TRACE(card.m_card.product.name);
        for (Operation operation : std::span(operations).first(operations.size() - 1)) {
            ASSERT_EQ(operation(card), Success);
        }
        std::future<uint32_t> other;
        card.m_kernel.onPause([&](uint32_t microseconds) {
            if (microseconds >= 1000 && !other.valid()) {
                other = std::async(std::launch::async, [&] { return card.unread(); });
            }
            if (other.valid()) {
                EXPECT_EQ(other.wait_for(std::chrono::milliseconds(5)), std::future_status::timeout);
            }
        });
        EXPECT_EQ(operations.back()(card), Success);
        EXPECT_TRUE(other.valid());
        card.m_kernel.onPause({});
    }
}

TEST(CardSettings, ModeReadLeavesAcquisitionsAlone)
{
    OpenInputs card(ProductKL236, ModeRead);
    uint32_t samples = 0;
    void* ring = nullptr;
    EXPECT_EQ(card.m_inputs.BfdAiPrepare(samples, ring), ErrorPrivilegeNotHeld);
    EXPECT_EQ(card.m_inputs.BfdAiStart(), ErrorPrivilegeNotHeld);
    EXPECT_EQ(card.m_inputs.BfdAiRelease(), ErrorPrivilegeNotHeld);
    EventStatus status = {};
    EXPECT_EQ(card.m_inputs.EventClearFlag(EvtBufferedAiDataReady, status), Success);
}

// ---------------------------------------------------------------------------------------------

TEST(CardSettings, DifferentialPairs)
{
    const struct {
        uint32_t product;
        ErrorCode ofUnequalPair = ErrorPropValueConflict;
        ErrorCode ofUnequalWrongPair = ErrorPropValueConflict;
    } cases[] = {
        {ProductKX679},
        {ProductKX655},
        {ProductKL236, ErrorPropValueConflict, ErrorPropValueNotSpted},
        {ProductKL247B, ErrorPropValueConflict, ErrorPropValueNotSpted},
        {ProductKL980UBE},
        {ProductKX648, Success, ErrorPropValueNotSpted},
    };
    for (const auto& row : cases) {
        OpenInputs card(row.product);
        SCOPED_TRACE(card.m_card.product.name);
        for (uint32_t channel = 0; channel < card.m_channels; channel++) {
            card.m_card.module<sim::AnalogInput>()->connect(channel, sim::constant(channel * 0.1));
        }
        std::vector<uint32_t> types(card.m_channels);
        types[3] = 2;
        EXPECT_EQ(card.setList(CFG_ConnectionTypeOfChannels, types), row.ofUnequalWrongPair);
        types[3] = ConnectionDifferential;
        EXPECT_EQ(card.setList(CFG_ConnectionTypeOfChannels, types), row.ofUnequalPair);
        types[2] = ConnectionDifferential;
        ASSERT_EQ(card.setList(CFG_ConnectionTypeOfChannels, types), Success);
        EXPECT_EQ(card.get<uint32_t>(CFG_ChannelCount), card.m_channels - 1);
        auto order = card.list<uint32_t>(CFG_OrderOfChannels);
        order.resize(6);
        EXPECT_THAT(order, ElementsAre(0, 1, 2, 2, 3, 4));

        // From the pair's odd channel on
        double values[3];
        ASSERT_EQ(card.m_inputs.ReadSamples(3, 3, nullptr, values), Success);
        EXPECT_THAT(values, ElementsAre(testing::DoubleNear(0.2, 0.01), testing::DoubleNear(0.4, 0.01),
                                        testing::DoubleNear(0.5, 0.01)));

        // A pair counts once in a scan, however it is named.
        std::vector<uint8_t> enabled(card.m_channels);
        enabled[2] = enabled[3] = enabled[5] = 1;
        if (card.setList(CFG_ScanEnabledChannels, enabled) == Success) {
            EXPECT_EQ(card.get<uint32_t>(CFG_ScanChannelCount), 2u);
            EXPECT_EQ(card.list<uint8_t>(CFG_ScanEnabledChannels), enabled);
        }
    }
}

TEST(CardSettings, BrokenSensors)
{
    const struct {
        BurnoutRetType returns;
        bool isShorted;
        double expected; // as a part of the range
        uint32_t iepe = IepeOn;
    } cases[] = {
        {Current, false, 0.9},         {ParticularValue, false, 0.7},
        {ParticularValue, true, 0.8},  {UpLimit, true, 1},
        {LowLimit, false, 0},          {LastCorrectValue, true, 0.6},
        {UpLimit, true, 0.9, IepeOff},
    };
    for (uint32_t product : {ProductKX634, ProductKODA214}) {
        OpenInputs card(product);
        const auto setAll = [&](PropertyId id, auto value) {
            return card.setList(id, std::vector(card.m_channels, value));
        };
        const Limits limits = limitsOf(card.get<ValueRange>(CFG_VrgTypeOfChannels));
        EXPECT_EQ(setAll(CFG_BurnDetectedReturnTypeOfChannels, 5u), ErrorPropValueNotSpted);
        setAll(CFG_BurnoutReturnValueOfChannels, limits.at(0.7));
        setAll(CFG_BurnShortReturnValueOfChannels, limits.at(0.8));
        for (const auto& row : cases) {
            SCOPED_TRACE(std::string(card.m_card.product.name) + " " + std::to_string(row.returns));
            setAll(CFG_IepeTypeOfChannels, row.iepe);
            setAll(CFG_BurnDetectedReturnTypeOfChannels, uint32_t(row.returns));
            sim::AnalogInput& inputs = *card.m_card.module<sim::AnalogInput>();
            inputs.shortedSensors = inputs.openSensors = 0;
            inputs.connect(2, sim::constant(limits.at(0.6)));
            double value;
            ASSERT_EQ(card.m_inputs.ReadSamples(2, 1, nullptr, &value), Success);
            inputs.shortedSensors = row.isShorted ? 0b100 : 0b011;
            inputs.openSensors = 0b100;
            inputs.connect(2, sim::constant(limits.at(0.9)));
            ASSERT_EQ(card.m_inputs.ReadSamples(2, 1, nullptr, &value), Success);
            EXPECT_NEAR(value, limits.at(row.expected), limits.span() / 1000);
        }
    }
}

TEST(CardSettings, Filters)
{
    for (uint32_t product : {ProductKX606LA, ProductKODA253}) {
        OpenInputs card(product);
        EXPECT_EQ(card.list<uint32_t>(CFG_FilterTypeOfChannels), std::vector<uint32_t>(8, FilterLowPass));
        EXPECT_EQ(card.setList(CFG_FilterTypeOfChannels, std::vector<uint32_t>(8, 2)),
                  ErrorPropValueNotSpted);
        EXPECT_EQ(card.setList(CFG_FilterCutoffFreqOfChannels,
                               std::vector<double>{25e3, 25000.5, 3e5, 1e3, 25e3, 25e3, 25e3, 25e3}),
                  WarningPropValueOutOfRange);
        EXPECT_EQ(card.list<double>(CFG_FilterCutoffFreqOfChannels),
                  (std::vector<double>{25e3, 220e3, 220e3, 25e3, 25e3, 25e3, 25e3, 25e3}));
    }
}

// The clock of instant reads, written while a clocked acquisition has the card's converters.
TEST(CardSettings, InstantReadsLeaveTheClockOfAnAcquisitionAlone)
{
    const struct {
        uint32_t product;
        uint32_t clockRegister;
        uint32_t divider;
        double rate;
    } cases[] = {
        {ProductKX679, 0x170, 163, 100e6 / 163},
        {ProductKX655, 0x170, 163, 100e6 / 163},
        {ProductKX648, 0x144, 162, 100e6 / 163},
        {ProductKX621, 0x194, 549755814, 100e3},
    };
    for (const auto& row : cases) {
        OpenInputs card(row.product);
        SCOPED_TRACE(card.m_card.product.name);
        uint32_t samples = 1000;
        void* ring = nullptr;
        card.m_inputs.BfdAiPrepare(samples, ring);
        card.m_inputs.BfdAiStart();
        const uint32_t before = card.m_card.registers.get<uint32_t>(row.clockRegister);
        EXPECT_EQ(card.set(CFG_SaiAutoConvertClockRate, row.product == ProductKX621 ? 100e3 : 613e3),
                  Success);
        EXPECT_EQ(card.m_card.registers.get<uint32_t>(row.clockRegister), before);
        EXPECT_NEAR(card.get<double>(CFG_SaiAutoConvertClockRate), row.rate, row.rate * 1e-9);

        card.m_inputs.BfdAiStop();
        double value;
        EXPECT_EQ(card.m_inputs.ReadSamples(0, 1, nullptr, &value), Success);
        EXPECT_EQ(card.m_card.registers.get<uint32_t>(row.clockRegister), row.divider);
    }
}

} // namespace
