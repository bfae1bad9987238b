#include "drivers/common/analog/output_codes.h"

#include <float.h>
#include <math.h>

#include <optional>

namespace {

// A result that falls short of a code by a rounding error is that code.
double roundingSlack(uint32_t highest)
{
    return highest * 1e-12;
}

// The map of a range: one code for all values up to a floor, then a straight line up to the highest code.
struct Ramp {
    double floor;
    uint32_t floorCode;
    bool floorIsOnLine; // the line gives its code, too
    double offset;
    double slope;
    double highest;
};

uint32_t wholeCode(double code, double highest)
{
    return uint32_t(std::min(highest, std::max(0.0, code))); // in this order not-a-number gives 0
}

std::optional<Ramp> asRamp(const ScaleMap& map, uint32_t highest)
{
    const MapFuncPiece* const flat = map.pieces();
    if (map.pieceCount() != 2 || flat->Degree != 1 || flat->Coef[1] != 0) {
        return std::nullopt;
    }
    const MapFuncPiece* const line = nextPiece(flat);
    if (line->Degree != 1 || !(flat->UpperLimit < line->UpperLimit) || !(line->Coef[1] > 0)) {
        return std::nullopt;
    }
    const double slack = roundingSlack(highest);
    const double offset = line->Coef[0] + slack;
    const double atCeiling = offset + line->Coef[1] * line->UpperLimit;
    const uint32_t floorCode = wholeCode(flat->Coef[0] + slack, highest);
    return Ramp{.floor = flat->UpperLimit,
                .floorCode = floorCode,
                .floorIsOnLine = floorCode == 0 && offset + line->Coef[1] * flat->UpperLimit < 1,
                .offset = offset,
                .slope = line->Coef[1],
                .highest = std::clamp<double>(atCeiling, 0, highest)};
}

// Every `step`th value.
void scaleChannel(const ScaleMap& map, const double* values, uint32_t* codes, size_t count, size_t step,
                  uint32_t highest, uint32_t shift)
{
    const std::optional<Ramp> ramp = asRamp(map, highest);
    if (!ramp) {
        for (size_t i = 0; i < count; i += step) {
            codes[i] = scaleToCode(map, values[i], highest) << shift;
        }
        return;
    }
    const auto onLine = [&line = *ramp](double value) {
        return wholeCode(line.offset + line.slope * value, line.highest);
    };
    if (ramp->floorIsOnLine) {
        for (size_t i = 0; i < count; i += step) {
            codes[i] = onLine(values[i]) << shift;
        }
        return;
    }
    for (size_t i = 0; i < count; i += step) {
        codes[i] = (values[i] <= ramp->floor ? ramp->floorCode : onLine(values[i])) << shift;
    }
}

} // namespace

uint32_t scaleToCode(const ScaleMap& map, double value, uint32_t highest)
{
    if (isnan(value)) {
        return 0;
    }
    const MapFuncPiece* piece = map.pieces();
    for (uint32_t left = map.pieceCount(); left > 1 && piece->UpperLimit < value; left--) {
        piece = nextPiece(piece);
    }
    const double limit = piece->UpperLimit;
    // Not infinity: times the slope of a flat piece, that is no number.
    const double input = std::max(std::min(value, limit), -DBL_MAX);
    return wholeCode(evaluateMap(piece, 1, input) + roundingSlack(highest), highest);
}

// Channel by channel, so that a map's numbers stay in registers, and in stretches that stay in the cache.
void scaleToCodes(std::span<const ScaleMap* const> maps, const double* values, uint32_t* codes, size_t count,
                  uint32_t highest, uint32_t shift)
{
    constexpr size_t kScansOfStretch = 512;
    while (count != 0) {
        const size_t stretch = std::min(count, kScansOfStretch * maps.size());
        for (size_t i = 0; i < std::min(stretch, maps.size()); i++) {
            scaleChannel(*maps[i], values + i, codes + i, stretch - i, maps.size(), highest, shift);
        }
        values += stretch;
        codes += stretch;
        count -= stretch;
    }
}
