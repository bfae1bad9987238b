// Thermocouple voltages and temperatures: by the ITS-90 polynomials, and by interpolation in the reference
// tables that are printed from them.
#include <algorithm>
#include <cmath>
#include <span>

#include "user/zelutil.h"
#include "userbase/its90.h"

namespace {

struct Thermocouple {
    std::span<const ReferencePiece> voltage;
    std::span<const ReferencePiece> temperature;
    int32_t tableStart; // degrees Celsius
    int32_t tableEnd;
};

// In the order of the type numbers.
constexpr Thermocouple kThermocouples[] = {
    {kVoltageJ, kTemperatureJ, -210, 1200}, {kVoltageK, kTemperatureK, -270, 1372},
    {kVoltageS, kTemperatureS, -50, 1768},  {kVoltageT, kTemperatureT, -270, 400},
    {kVoltageB, kTemperatureB, 40, 1820},   {kVoltageR, kTemperatureR, -50, 1768},
    {kVoltageE, kTemperatureE, -270, 1000}, {kVoltageN, kTemperatureN, 0, 0},
};
constexpr uint32_t kTypeCount = std::size(kThermocouples);
constexpr uint32_t kTableCount = kTypeCount - 1; // type N has no table
constexpr uint32_t kTypeK = 1;

// `Number` is the precision that the published numbers are rounded to; the calculation is in `double`.
template <class Number>
double evaluate(std::span<const ReferencePiece> pieces, double input)
{
    const auto piece = std::find_if(pieces.begin(), pieces.end() - 1,
                                    [=](const ReferencePiece& piece) { return input < piece.limit; });
    double result = 0;
    for (size_t i = std::size(piece->coefficients); i-- > 0;) {
        result = result * input + Number(piece->coefficients[i]);
    }
    return result;
}

template <class Number>
double millivolts(double celsius, uint32_t type)
{
    double result = evaluate<Number>(kThermocouples[type].voltage, celsius);
    if (type == kTypeK && celsius >= 0) {
        const double distance = celsius - Number(kBumpCentreK);
        result += Number(kBumpSizeK) * std::exp(Number(kBumpRateK) * distance * distance);
    }
    return result;
}

struct TablePoint {
    double celsius;
    double volts;
};

// The published tables give microvolts; every tenth degree is enough to interpolate. A conversion has no way
// to tell that memory is short, so the table needs none.
class ReferenceTable {
public:
    explicit ReferenceTable(uint32_t type)
    {
        const int32_t end = kThermocouples[type].tableEnd;
        for (int32_t celsius = kThermocouples[type].tableStart; celsius < end; celsius += kStep) {
            add(celsius, type);
        }
        add(end, type);
    }

    std::span<const TablePoint> points() const { return {m_points, m_count}; }

private:
    static constexpr int32_t kStep = 10;
    static constexpr int32_t kLongestSpan = 1820;
    static_assert(std::ranges::all_of(kThermocouples, [](const Thermocouple& thermocouple) {
        return thermocouple.tableEnd - thermocouple.tableStart <= kLongestSpan;
    }));

    void add(int32_t celsius, uint32_t type)
    {
        const double microvolts = std::round(millivolts<double>(celsius, type) * 1000);
        m_points[m_count++] = {double(celsius), microvolts / 1000000};
    }

    TablePoint m_points[kLongestSpan / kStep + 1] = {};
    size_t m_count = 0;
};

std::span<const TablePoint> referenceTable(uint32_t type)
{
    using Table = ReferenceTable;
    static const Table tables[kTableCount] = {Table(0), Table(1), Table(2), Table(3),
                                              Table(4), Table(5), Table(6)};
    return tables[type].points();
}

// Below the table its first line goes on, above it its last value holds.
double interpolate(std::span<const TablePoint> table, double TablePoint::*from, double TablePoint::*to,
                   double input)
{
    const auto upper =
        std::upper_bound(table.begin() + 1, table.end() - 1, input,
                         [=](double input, const TablePoint& point) { return input < point.*from; });
    const TablePoint& high = *upper;
    const TablePoint& low = *(upper - 1);
    const double slope = (high.*to - low.*to) / (high.*from - low.*from);
    return high.*to + (std::min(input, high.*from) - high.*from) * slope;
}

struct RangeLimits {
    int32_t valueRange;
    double lowCelsius;
    double highCelsius;
    double lowVolts;
    double highVolts;
};

constexpr RangeLimits kRangeLimits[] = {
    {Jtype_0To760C, 0, 760, 0, 0.042919},
    {Ktype_0To1370C, 0, 1370, 0, 0.054819},
    {Ttype_Neg100To400C, -100, 400, -0.003379, 0.020872},
    {Etype_0To1000C, 0, 1000, 0, 0.076373},
    {Rtype_500To1750C, 500, 1750, 0.004471, 0.020877},
    {Stype_500To1750C, 500, 1750, 0.004233, 0.018503},
    {Btype_500To1800C, 500, 1800, 0.001242, 0.013591},
    {Jtype_Neg210To1200C, -210, 1200, -0.008095, 0.069553},
    {Ktype_Neg270To1372C, -270, 1372, -0.006458, 0.054886},
    {Ttype_Neg270To400C, -270, 400, -0.006258, 0.020872},
    {Etype_Neg270To1000C, -270, 1000, -0.009835, 0.076373},
    {Rtype_Neg50To1768C, -50, 1768, -0.000226, 0.021103},
    {Stype_Neg50To1768C, -50, 1768, -0.000235, 0.018693},
    {Btype_40To1820C, 40, 1820, 0, 0.01382},
    {Jtype_Neg210To870C, -210, 870, -0.008095, 0.05},
    {Rtype_0To1768C, 0, 1768, 0, 0.021103},
    {Stype_0To1768C, 0, 1768, 0, 0.018693},
};

double limit(double value, int32_t valueRange, double RangeLimits::*low, double RangeLimits::*high)
{
    for (const RangeLimits& limits : kRangeLimits) {
        if (limits.valueRange == valueRange) {
            return std::clamp(value, limits.*low, limits.*high);
        }
    }
    return value;
}

} // namespace

double ThermoTemperature(double millivolts, uint32_t type)
{
    return type < kTypeCount ? evaluate<float>(kThermocouples[type].temperature, millivolts) : 0;
}

double GetCjcErrorVoltage(double celsius, uint32_t type)
{
    return type < kTypeCount ? millivolts<float>(celsius, type) : 0;
}

double GetThermoTemperature(double volts, uint32_t type)
{
    return type < kTableCount
               ? interpolate(referenceTable(type), &TablePoint::volts, &TablePoint::celsius, volts)
               : 0;
}

double GetCjcVoltage(double celsius, uint32_t type)
{
    return type < kTableCount
               ? interpolate(referenceTable(type), &TablePoint::celsius, &TablePoint::volts, celsius)
               : 0;
}

double GetActualThermoValue(double celsius, int32_t valueRange)
{
    return limit(celsius, valueRange, &RangeLimits::lowCelsius, &RangeLimits::highCelsius);
}

double GetActualThermoVolt(double volts, int32_t valueRange)
{
    return limit(volts, valueRange, &RangeLimits::lowVolts, &RangeLimits::highVolts);
}

double TemperatureScales(double celsius, int32_t scale)
{
    const double fahrenheit = celsius * 9 / 5 + 32;
    switch (scale) {
    case DegreesFahrenheit:
        return fahrenheit;
    case DegreesRankine:
        return fahrenheit + 459.67;
    case DegreesKelvin:
        return celsius + 273.15;
    default:
        return celsius;
    }
}
