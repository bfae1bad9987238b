// Scaling maps, judged by what they make of an input: codes of input ranges, values of output ranges.
#include <gtest/gtest.h>

#include <limits>
#include <string>

#include "user/scale_map.h"
#include "user/zelutil.h"

namespace {

constexpr VRG_INFO kBipolar = {V_Neg10To10, 7, -10, 10};
constexpr VRG_INFO kUnipolar = {V_0To10, 1, 0, 10};
constexpr VRG_INFO kCurrent = {mA_4To20, 2, 4, 20};
constexpr VRG_INFO kReferenceBothWays = {V_ExternalRefBipolar, 3, 0, 0};
constexpr VRG_INFO kReferenceOneWay = {V_ExternalRefUnipolar, 4, 0, 0};

// Room for the longest table, three pieces.
union TableRoom {
    SCALE_TABLE table;
    char bytes[12 + 3 * sizeof(MapFuncPiece)];
};

struct MapCase {
    const char* name;
    void (*build)(SCALE_TABLE* table);
    uint32_t vrgType;
    uint32_t pieceCount;
    std::vector<std::pair<double, double>> points; // input and what the map makes of it
};

void PrintTo(const MapCase& map, std::ostream* stream)
{
    *stream << map.name;
}

class ScalingMap : public testing::TestWithParam<MapCase> {};

TEST_P(ScalingMap, ConvertsEachPoint)
{
    TableRoom room = {};
    GetParam().build(&room.table);
    EXPECT_EQ(room.table.VrgType, GetParam().vrgType);
    ASSERT_EQ(room.table.PieceCount, GetParam().pieceCount);
    const uint32_t size = SizeOfMapFuncPieces(room.table.Pieces, room.table.PieceCount);
    EXPECT_EQ(CountOfMapFuncPieces(room.table.Pieces, size), room.table.PieceCount);
    for (const auto& [input, expected] : GetParam().points) {
        EXPECT_NEAR(evaluateMap(room.table.Pieces, room.table.PieceCount, input), expected, 1e-9)
            << "at " << input;
    }
}

const MapCase kMaps[] = {
    {"AiPlain",
     [](SCALE_TABLE* table) { AiBuildMapFunc(&kBipolar, 16, table); },
     V_Neg10To10,
     1,
     {{0, -10}, {32768, 0}, {65535, 10 - 20 / 65536.0}, {65536, 10}}},
    // Codes 100 and 1100 were measured at 1 V and 6 V.
    {"AiCalibrated",
     [](SCALE_TABLE* table) { AiBuildMapFuncByCalParam(&kUnipolar, 12, 1100, 100, 5, 1, table); },
     V_0To10,
     1,
     {{100, 1}, {1100, 6}, {0, 0.5}, {4095, 20.975}}},
    {"AiRestricted",
     [](SCALE_TABLE* table) {
         AiBuildMapFuncByCalParamWithRangeRestriction(&kUnipolar, 12, 1100, 100, 5, 1, table);
     },
     V_0To10,
     3,
     {{0, 0}, {1, 0.505}, {1900, 10}, {1901, 9.995}, {4095, 9.995}}},
    {"AoCalibrated",
     [](SCALE_TABLE* table) { AoBuildMapFuncByCalParam(&kUnipolar, 3100, 100, 6, 1, 0.5, table); },
     V_0To10,
     2,
     {{-5, -150}, {0.49, -150}, {0.4995, -150.25}, {1, 100}, {7, 3100}, {10, 4600}}},
    {"AoVoltage",
     [](SCALE_TABLE* table) { AoBuildVoltageMapFunc(&kUnipolar, 12, 0, 0, table); },
     V_0To10,
     2,
     {{-1, 0}, {0, 0}, {5, 2048}, {10, 4096}}},
    {"AoReferenceBothWays",
     [](SCALE_TABLE* table) { AoBuildVoltageMapFunc(&kReferenceBothWays, 12, 0, -5, table); },
     V_ExternalRefBipolar,
     2,
     {{-6, 4095}, {-5, 4095}, {0, 2048}, {5, 0}}},
    {"AoReferenceOneWay",
     [](SCALE_TABLE* table) { AoBuildVoltageMapFunc(&kReferenceOneWay, 12, 0, 5, table); },
     V_ExternalRefUnipolar,
     2,
     {{-1, 0}, {2.5, 2048}, {5, 4096}}},
    // The output is the reference turned around: 5 V make it run from -5 V (all codes set) to 0.
    {"AoReferenceReversed",
     [](SCALE_TABLE* table) { AoBuildVoltageMapFunc(&kReferenceOneWay, 12, 1, 5, table); },
     V_ExternalRefUnipolar,
     2,
     {{-6, 4095}, {-2.5, 2048}, {0, 0}}},
    {"AoCalibratedOrdinary",
     [](SCALE_TABLE* table) {
         AoBuildMapFuncByCalParamAndExtRef(&kUnipolar, 12, 3100, 100, 6, 1, 0, 0, table);
     },
     V_0To10,
     2,
     {{-1, 0}, {1, 100}, {7, 3100}}},
    {"AoCalibratedReference",
     [](SCALE_TABLE* table) {
         AoBuildMapFuncByCalParamAndExtRef(&kReferenceBothWays, 12, 4096, 2048, 6, 0, 0, 5, table);
     },
     V_ExternalRefBipolar,
     2,
     {{-6, 0}, {0, 2048}, {5, 4096}}},
    {"AoCurrent",
     [](SCALE_TABLE* table) { AoBuildCurrentMapFunc(&kCurrent, 12, 96, table); },
     mA_4To20,
     2,
     {{0, 96}, {4, 96}, {12, 2096}, {20, 4096}}},
};

INSTANTIATE_TEST_SUITE_P(, ScalingMap, testing::ValuesIn(kMaps),
                         [](const auto& info) { return std::string(info.param.name); });

TEST(MapFuncPieces, MixedDegreesAreCountedSizedAndEvaluated)
{
    // A piece of degree 4 up to 2, then one of degree 1.
    struct {
        MapFuncPiece first;
        double more[3];
        MapFuncPiece second;
    } __attribute__((packed, aligned(4))) pieces = {{56, 4, 2, {1, 0}}, {0, 0, 1}, {32, 1, 3, {0, 10}}};
    EXPECT_EQ(SizeOfMapFuncPieces(&pieces.first, 2), 88u);
    EXPECT_EQ(CountOfMapFuncPieces(&pieces.first, 88), 2u);
    EXPECT_EQ(evaluateMap(&pieces.first, 2, 2), 17);
    EXPECT_EQ(evaluateMap(&pieces.first, 2, 2.5), 25);
    EXPECT_EQ(evaluateMap(&pieces.first, 2, 100), 1000);
}

// Programs hand in maps of their own.
TEST(MapFuncPieces, UnsoundOnesCountAsNone)
{
    constexpr int32_t kHuge = std::numeric_limits<int32_t>::max();
    struct {
        int32_t size;
        int32_t degree;
        uint32_t totalSize;
    } cases[] = {{32, 1, 0},  {32, 1, 15}, {32, 1, 40}, {0, 1, 32},      {-32, 1, 32},
                 {24, 1, 24}, {32, 2, 32}, {30, 0, 30}, {32, kHuge, 32}, {32, -1, 32}};
    for (const auto& [size, degree, totalSize] : cases) {
        MapFuncPiece pieces[2] = {{size, degree, 1, {}}, {}};
        EXPECT_EQ(CountOfMapFuncPieces(pieces, totalSize), 0u) << size << " " << degree << " " << totalSize;
    }
}

TEST(ValueRanges, AreFoundByGainAndByType)
{
    const VRG_INFO ranges[] = {kBipolar, kUnipolar, {V_0To5, 1, 0, 5}};
    EXPECT_EQ(VrgFindItemByGain(1, ranges, 3), &ranges[1]);
    EXPECT_EQ(VrgFindItemByVrgType(V_0To5, ranges, 3), &ranges[2]);
    EXPECT_EQ(VrgFindItemByVrgType(V_0To5, ranges, 2), nullptr);
    EXPECT_EQ(VrgFindItemByGain(1, nullptr, 0), nullptr);
}

TEST(LogicalChannels, DifferentialPairsCountOnce)
{
    const uint8_t types[] = {1, 1, 0, 0, 1, 1};
    EXPECT_EQ(AiCalcLogicalChanCount(types, 6), 4u);
    EXPECT_EQ(AiCalcLogicalChanCount(types, 0), 0u);
}

TEST(CounterDividers, ComeClosestToTheRatio)
{
    struct {
        uint32_t clock;
        double frequency;
        uint16_t first;
        uint16_t second;
    } cases[] = {
        {10000000, 1000, 100, 100}, // a whole ratio
        {10000000, 3, 52, 64102},   // beyond one counter
        {1000000, 700000, 1, 2},    // below 2
        {1000000, 300000, 2, 2},
        {1000000, 1000000 / 17.5, 2, 9},
        {131074, 2, 2, 32769}, // 65537 is a prime
        {1000000, 0, 65535, 65535},
        {1000000, -5, 1, 2},
        {0, 0, 1, 2},
    };
    for (const auto& [clock, frequency, first, second] : cases) {
        uint16_t divider1 = 0;
        uint16_t divider2 = 0;
        UserFreqToCounterDivider(clock, frequency, &divider1, &divider2);
        EXPECT_EQ(divider1, first) << clock << " / " << frequency;
        EXPECT_EQ(divider2, second) << clock << " / " << frequency;
    }
}

} // namespace
