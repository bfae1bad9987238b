// Thermocouples and resistance thermometers against published points.
#include <gtest/gtest.h>

#include <cmath>

#include "user/scale_map.h"
#include "user/zelutil.h"

namespace {

enum Type : uint32_t { J, K, S, T, B, R, E, N };

// Every point is a published one, rounded to microvolts. The polynomials have shorter coefficients, which
// shows near absolute zero.
TEST(Thermocouple, VoltagesMatchThePublishedTables)
{
    struct {
        Type type;
        double celsius;
        double volts;
    } cases[] = {
        {J, -210, -0.008095}, {J, 760, 0.042919},  {J, 1200, 0.069553},  {K, -270, -0.006458},
        {K, 100, 0.004096},   {K, 1370, 0.054819}, {K, 1372, 0.054886},  {S, -50, -0.000236},
        {S, 500, 0.004233},   {S, 1750, 0.018503}, {T, -270, -0.006258}, {T, -100, -0.003379},
        {T, 400, 0.020872},   {B, 500, 0.001242},  {B, 1800, 0.013591},  {B, 1820, 0.013820},
        {R, -50, -0.000226},  {R, 500, 0.004471},  {R, 1750, 0.020877},  {R, 1768, 0.021101},
        {E, -270, -0.009835}, {E, 1000, 0.076373},
    };
    for (const auto& [type, celsius, volts] : cases) {
        SCOPED_TRACE(testing::Message() << "type " << type << " at " << celsius);
        EXPECT_NEAR(GetCjcVoltage(celsius, type), volts, 1e-12);
        EXPECT_NEAR(GetThermoTemperature(volts, type), celsius, 1e-9);
        EXPECT_NEAR(GetCjcErrorVoltage(celsius, type), volts * 1000, celsius < -210 ? 0.03 : 0.0006);
    }
}

TEST(Thermocouple, TablesInterpolateAndEnd)
{
    EXPECT_NEAR(GetThermoTemperature(0.0043025, K), 105, 1e-9);
    EXPECT_NEAR(GetCjcVoltage(25, J), (0.001019 + 0.001537) / 2, 1e-12);
    EXPECT_EQ(GetThermoTemperature(1, K), 1372);
    EXPECT_EQ(GetCjcVoltage(2000, K), 0.054886);
    // Below, the line of the first ten degrees goes on: 17 microvolts.
    EXPECT_NEAR(GetCjcVoltage(-280, K), -0.006475, 1e-12);
    EXPECT_NEAR(GetThermoTemperature(-0.006475, K), -280, 1e-6);
}

TEST(Thermocouple, PolynomialsAreEachOthersInverse)
{
    struct {
        Type type;
        double from; // where the published inverse begins
        double to;
    } cases[] = {{J, -210, 1200}, {K, -200, 1372}, {S, -50, 1768},  {T, -200, 400},
                 {B, 250, 1820},  {R, -50, 1768},  {E, -200, 1000}, {N, -200, 1300}};
    for (const auto& [type, from, to] : cases) {
        for (double celsius = from; celsius <= to; celsius += 3.5) {
            EXPECT_NEAR(ThermoTemperature(GetCjcErrorVoltage(celsius, type), type), celsius, 0.07)
                << "type " << type;
        }
        EXPECT_NEAR(GetCjcErrorVoltage(0, type), 0, 3e-9);
    }
}

TEST(Thermocouple, UnknownTypesGiveZero)
{
    EXPECT_EQ(GetThermoTemperature(0.001, N), 0);
    EXPECT_EQ(GetCjcVoltage(100, N), 0);
    EXPECT_EQ(ThermoTemperature(1, N + 1), 0);
    EXPECT_EQ(GetCjcErrorVoltage(100, N + 1), 0);
}

TEST(Temperature, IsLimitedToTheValueRange)
{
    EXPECT_EQ(GetActualThermoValue(900, Jtype_0To760C), 760);
    EXPECT_EQ(GetActualThermoValue(-100.5, Ttype_Neg100To400C), -100);
    EXPECT_EQ(GetActualThermoValue(900, V_0To10), 900);
    EXPECT_EQ(GetActualThermoVolt(0.1, Btype_40To1820C), 0.01382);
    EXPECT_EQ(GetActualThermoVolt(0.01, Btype_40To1820C), 0.01);
}

TEST(Temperature, ConvertsToOtherScales)
{
    const double expected[] = {100, 212, 671.67, 373.15, 100};
    for (int32_t scale = 0; scale < 5; ++scale) {
        EXPECT_DOUBLE_EQ(TemperatureScales(100, scale), expected[scale]);
    }
}

TEST(ResistanceThermometer, MapGoesFromCodesToDegrees)
{
    constexpr RTD_INFO kRange = {Pt100_Neg200To200,
                                 5,
                                 -200,
                                 850,
                                 400,
                                 -10,
                                 {18.5, 100, 390},
                                 {1e-8, -2e-6, 3e-3, 2, -240},
                                 {2e-9, 1e-6, 1e-3, 2.3, -245}};
    constexpr uint32_t kLow = 2000;
    constexpr uint32_t kHigh = 62000;
    union {
        SCALE_TABLE table;
        char bytes[12 + 4 * 56];
    } room = {};
    RtdBuildMapFuncByCalParam(&kRange, kHigh, kLow, &room.table);
    ASSERT_EQ(room.table.PieceCount, 4u);
    EXPECT_EQ(CountOfMapFuncPieces(room.table.Pieces, 4 * 56), 4u);

    const auto polynomial = [](const double(&coefficients)[5], double ohms) {
        double result = 0;
        for (const double coefficient : coefficients) {
            result = result * ohms + coefficient;
        }
        return result;
    };
    for (uint32_t code = 0; code < 65536; code += 97) {
        const double ohms = -10 + 400.0 * (int32_t(code) - int32_t(kLow)) / (kHigh - kLow);
        const double expected = ohms <= 18.5  ? -200
                                : ohms <= 100 ? polynomial(kRange.LowCoef, ohms)
                                : ohms <= 390 ? polynomial(kRange.HighCoef, ohms)
                                              : 850;
        EXPECT_NEAR(evaluateMap(room.table.Pieces, 4, code), expected, 1e-8) << code;
    }

    EXPECT_EQ(RtdFindItemByVrgType(Pt100_Neg200To200, &kRange, 1), &kRange);
    EXPECT_EQ(RtdFindItemByVrgType(Pt100_Neg200To200, &kRange, 0), nullptr);
}

} // namespace
