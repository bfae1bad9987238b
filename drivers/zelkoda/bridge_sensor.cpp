#include "drivers/zelkoda/bridge_sensor.h"

#include <charconv>
#include <cmath>
#include <limits>
#include <optional>

namespace {

double noValue(double, double, double)
{
    return std::numeric_limits<double>::quiet_NaN();
}

// Ways to wire strain gauges. x is the output, e the strain, g the gauge factor and v the Poisson ratio.
struct WiringRow {
    MeasureType bridge;
    std::optional<int32_t> method; // none: any
    BridgeSensor::Wiring wiring;
};

// clang-format off
constexpr WiringRow kWirings[] = {
    {MeasureQuarterBridge, {}, {[](double x, double g, double)   { return -4 * x / (g * (1 + 2 * x)); },
                                [](double e, double g, double)   { return -g * e / (2 * g * e + 4); }}},
    {MeasureHalfBridge,    3,  {[](double x, double g, double v) { return -4 * x / (g * (1 + v - 2 * x * (v - 1))); },
                                [](double e, double g, double v) { return g * e * (v + 1) / (2 * g * e * (v - 1) - 4); }}},
    {MeasureHalfBridge,    4,  {[](double x, double g, double)   { return -2 * x / g; },
                                [](double e, double g, double)   { return -0.5 * g * e; }}},
    {MeasureFullBridge,    0,  {[](double x, double g, double)   { return -x / g; },
                                [](double e, double g, double)   { return -g * e; }}},
    {MeasureFullBridge,    1,  {[](double x, double g, double v) { return -2 * x / (g * (1 + v)); },
                                [](double e, double g, double v) { return -0.5 * g * e * (v + 1); }}},
    {MeasureFullBridge,    2,  {[](double x, double g, double v) { return -2 * x / (g * (1 + v - x * (v - 1))); },
                                [](double e, double g, double v) { return g * e * (v + 1) / (g * e * (v - 1) - 2); }}},
};
// clang-format on

// The number at the beginning of a text, 0 when there is none.
template <class Number>
Number numberAt(std::string_view text)
{
    text.remove_prefix(std::min(text.find_first_not_of(" \t\n\r\f\v"), text.size()));
    if (text.starts_with('+')) {
        text.remove_prefix(1);
    }
    Number number = 0;
    std::from_chars(text.data(), text.data() + text.size(), number);
    return std::isfinite(double(number)) ? number : 0;
}

// What stands behind a key; false when the field does not have it.
bool find(std::string_view field, std::string_view key, std::string_view& value)
{
    const size_t at = field.find(key);
    if (at == field.npos) {
        return false;
    }
    value = field.substr(at + key.size());
    return true;
}

template <class Number>
void takeNumber(std::string_view field, std::string_view key, Number& number)
{
    std::string_view value;
    if (find(field, key, value)) {
        number = numberAt<Number>(value);
    }
}

// Calls `use` with each part of the text between separators.
template <class Use>
void split(std::string_view text, char separator, Use use)
{
    while (!text.empty()) {
        const size_t end = std::min(text.find(separator), text.size());
        use(text.substr(0, end));
        text.remove_prefix(std::min(end + 1, text.size()));
    }
}

std::string twoDecimals(double number)
{
    char text[400]; // room for the largest number
    const auto end = std::to_chars(text, std::end(text), number, std::chars_format::fixed, 2);
    return {text, end.ptr};
}

} // namespace

BridgeSensor::Wiring BridgeSensor::wiring() const
{
    for (const WiringRow& row : kWirings) {
        if (row.bridge == bridge && row.method.value_or(method) == method) {
            return {gaugeFactor != 0 ? row.wiring.strainOf : noValue, row.wiring.outputOf};
        }
    }
    return {noValue, noValue};
}

Bounds BridgeSensor::expectedOutputs() const
{
    const auto outputOf = [this](double reading) {
        return kind == SensorKind::Scaled ? (reading - offset) / factor
                                          : wiring().outputOf(reading, gaugeFactor, poissonRatio);
    };
    const double first = outputOf(lowest);
    const double second = outputOf(highest);
    return {std::min(first, second), std::max(first, second)};
}

std::string BridgeSensor::describe() const
{
    const auto field = [](const char* key, const std::string& value) {
        return std::string(key) + value + ";";
    };
    std::string text = "{" + field("type:", std::to_string(uint32_t(bridge)));
    text += field("vex:", twoDecimals(excitation));
    text += field("min:", twoDecimals(lowest));
    text += field("max:", twoDecimals(highest));
    text += field("res:", std::to_string(resistance));
    if (kind == SensorKind::Scaled) {
        text += field("scale:", twoDecimals(factor) + "," + twoDecimals(offset));
    } else {
        text += field("gf:", twoDecimals(gaugeFactor));
        text += field("pos_ratio:", twoDecimals(poissonRatio));
        text += field("method:", std::to_string(method));
    }
    return text + "sensor:" + (kind == SensorKind::Scaled ? "1" : "0") + "}";
}

// The type of the bridge comes first: without a known one, the rest means nothing.
void BridgeSensor::take(std::string_view description)
{
    bridge = {};
    resistance = 0;
    gaugeFactor = 0;
    poissonRatio = 0;
    split(description, ';', [this](std::string_view field) {
        uint32_t type = uint32_t(bridge);
        takeNumber(field, "type:", type);
        bridge = MeasureType(type);
        if (!hasBridge()) {
            return;
        }
        takeNumber(field, "vex:", excitation);
        takeNumber(field, "min:", lowest);
        takeNumber(field, "max:", highest);
        takeNumber(field, "res:", resistance);
        takeNumber(field, "gf:", gaugeFactor);
        takeNumber(field, "pos_ratio:", poissonRatio);
        takeNumber(field, "method:", method);
        int32_t number = int32_t(kind);
        takeNumber(field, "sensor:", number);
        kind = SensorKind(number);

        std::string_view scale;
        if (find(field, "scale:", scale)) {
            bool first = true;
            split(scale, ',', [&](std::string_view text) {
                (first ? factor : offset) = numberAt<double>(text);
                first = false;
            });
        }
    });
}
