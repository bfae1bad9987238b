// Value ranges and the scaling maps built from them: raw code to value for inputs, value to code for outputs.
#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <limits>

#include "user/scale_map.h"
#include "user/zelutil.h"

namespace {

// A piece of degree 1.
struct Line {
    double upperLimit;
    double offset;
    double slope;
};

void writeTable(const VRG_INFO& range, std::initializer_list<Line> lines, SCALE_TABLE* table)
{
    table->VrgType = range.VrgType;
    table->Gain = range.Gain;
    table->PieceCount = uint32_t(lines.size());
    MapFuncPiece* piece = table->Pieces;
    for (const Line& line : lines) {
        *piece++ = {sizeof(MapFuncPiece), 1, line.upperLimit, {line.offset, line.slope}};
    }
}

double codeCount(uint32_t bits)
{
    return double(uint64_t(1) << bits);
}

// What an output reaches, and whether its code rises (1) or falls (-1) with the value.
struct OutputInterval {
    double low;
    double high;
    double direction;
};

OutputInterval outputInterval(const VRG_INFO& range, bool reversed, double reference)
{
    if (reversed) {
        reference = -reference;
    }
    const double direction = reference > 0 ? 1 : -1;
    switch (range.VrgType) {
    case V_ExternalRefBipolar:
        return {-std::abs(reference), std::abs(reference), direction};
    case V_ExternalRefUnipolar:
        return {std::min(reference, 0.0), std::max(reference, 0.0), direction};
    default:
        return {range.RangeLow, range.RangeHigh, 1};
    }
}

// `step` is the value of one code, `zeroCode` the code of value 0. Values below the interval stay at the
// code of its end; the line begins half a step earlier, where the rounded code is the same.
void writeOutputTable(const VRG_INFO& range, const OutputInterval& interval, uint32_t bits, double step,
                      double zeroCode, SCALE_TABLE* table)
{
    const double halfStep = interval.direction * step / 2;
    const double codeBelow = interval.direction < 0 ? codeCount(bits) - 1 : 0;
    writeTable(range,
               {{interval.low - halfStep, codeBelow, 0},
                {interval.high - halfStep, range.VrgType == V_ExternalRefUnipolar ? 0 : zeroCode,
                 interval.direction / step}},
               table);
}

template <class Item, class Field>
const Item* findItem(const Item* table, uint32_t count, Field Item::*field, Field wanted)
{
    const Item* end = table + count;
    const Item* item = std::find_if(table, end, [=](const Item& item) { return item.*field == wanted; });
    return item == end ? nullptr : item;
}

} // namespace

const VRG_INFO* VrgFindItemByGain(uint32_t gain, const VRG_INFO* table, uint32_t count)
{
    return findItem(table, count, &VRG_INFO::Gain, gain);
}

const VRG_INFO* VrgFindItemByVrgType(uint32_t vrgType, const VRG_INFO* table, uint32_t count)
{
    return findItem(table, count, &VRG_INFO::VrgType, vrgType);
}

uint32_t SizeOfMapFuncPieces(const MapFuncPiece* pieces, uint32_t count)
{
    uint32_t size = 0;
    for (; count > 0; --count) {
        size += pieces->Size;
        pieces = nextPiece(pieces);
    }
    return size;
}

// Maps come from programs too, so nothing in a piece is believed before it has been checked.
uint32_t CountOfMapFuncPieces(const MapFuncPiece* pieces, uint32_t size)
{
    constexpr uint32_t kHeadSize = offsetof(MapFuncPiece, Coef);
    uint32_t count = 0;
    while (size > 0) {
        if (size < kHeadSize || pieces->Degree < 0) {
            return 0;
        }
        const uint64_t needed = kHeadSize + sizeof(double) * (uint64_t(pieces->Degree) + 1);
        const uint32_t pieceSize = uint32_t(pieces->Size);
        if (pieceSize < needed || pieceSize % 4 != 0 || pieceSize > size) {
            return 0;
        }
        size -= pieceSize;
        pieces = nextPiece(pieces);
        ++count;
    }
    return count;
}

uint32_t AiCalcLogicalChanCount(const uint8_t* connectionTypes, uint32_t count)
{
    constexpr uint8_t kDifferential = 1; // the channel and the next one measure together
    uint32_t logicalCount = count;
    for (uint32_t channel = 0; channel < count; channel += 2) {
        logicalCount -= connectionTypes[channel] == kDifferential;
    }
    return logicalCount;
}

void AiBuildMapFunc(const VRG_INFO* vrg, uint32_t bits, SCALE_TABLE* table)
{
    const double codes = codeCount(bits);
    writeTable(*vrg, {{codes, vrg->RangeLow, (vrg->RangeHigh - vrg->RangeLow) / codes}}, table);
}

void AiBuildMapFuncByCalParam(const VRG_INFO* vrg, uint32_t bits, uint32_t hi, uint32_t lo, double span,
                              double origin, SCALE_TABLE* table)
{
    const double step = span / (hi - lo);
    writeTable(*vrg, {{codeCount(bits), origin - step * lo, step}}, table);
}

void AiBuildMapFuncByCalParamWithRangeRestriction(const VRG_INFO* vrg, uint32_t bits, uint32_t hi,
                                                  uint32_t lo, double span, double origin, SCALE_TABLE* table)
{
    const double step = span / (hi - lo);
    const double offset = origin - step * lo;
    writeTable(*vrg,
               {{0.5, vrg->RangeLow, 0},
                {(vrg->RangeHigh - offset) / step, offset, step},
                {codeCount(bits), vrg->RangeHigh - step, 0}},
               table);
}

void AoBuildMapFuncByCalParam(const VRG_INFO* vrg, uint32_t hi, uint32_t lo, double span, double origin,
                              double lowOffset, SCALE_TABLE* table)
{
    const double step = span / (hi - lo);
    const double low = vrg->RangeLow + lowOffset;
    writeTable(
        *vrg,
        {{low - step / 2, lo + (low - origin) / step, 0}, {vrg->RangeHigh, lo - origin / step, 1 / step}},
        table);
}

void AoBuildMapFuncByCalParamAndExtRef(const VRG_INFO* vrg, uint32_t bits, uint32_t hi, uint32_t lo,
                                       double span, double origin, uint32_t reversed, double extRef,
                                       SCALE_TABLE* table)
{
    const bool external = vrg->VrgType == V_ExternalRefBipolar || vrg->VrgType == V_ExternalRefUnipolar;
    const double step = (external ? std::abs(extRef) : span) / (hi - lo);
    writeOutputTable(*vrg, outputInterval(*vrg, reversed, extRef), bits, step, lo - origin / step, table);
}

void AoBuildVoltageMapFunc(const VRG_INFO* vrg, uint32_t bits, uint32_t reversed, double extRef,
                           SCALE_TABLE* table)
{
    const OutputInterval interval = outputInterval(*vrg, reversed, extRef);
    const double step = (interval.high - interval.low) / codeCount(bits);
    writeOutputTable(*vrg, interval, bits, step, -interval.low / step, table);
}

void AoBuildCurrentMapFunc(const VRG_INFO* vrg, uint32_t bits, uint32_t codeOffset, SCALE_TABLE* table)
{
    const double step = (vrg->RangeHigh - vrg->RangeLow) / (codeCount(bits) - codeOffset);
    writeTable(*vrg,
               {{vrg->RangeLow - step / 2, double(codeOffset), 0},
                {vrg->RangeHigh - step / 2, codeOffset - vrg->RangeLow / step, 1 / step}},
               table);
}

// Two counters in a row divide a clock by the product of their dividers: finds the pair that comes closest.
void UserFreqToCounterDivider(uint32_t clock, double frequency, uint16_t* divider1, uint16_t* divider2)
{
    constexpr uint32_t kDividerMax = std::numeric_limits<uint16_t>::max();
    constexpr long double kRatioMax = static_cast<long double>(kDividerMax) * kDividerMax;
    const auto give = [=](uint32_t first, uint32_t second) {
        *divider1 = uint16_t(std::min(first, kDividerMax));
        *divider2 = uint16_t(std::min(second, kDividerMax));
    };

    const long double ratio = std::min(clock / static_cast<long double>(frequency), kRatioMax);
    if (!(ratio >= 2)) { // a frequency that is not a number ends here too
        return give(1, 2);
    }

    const uint32_t wholeRatio = uint32_t(ratio);
    const uint32_t root = uint32_t(std::sqrt(ratio));
    const bool isWhole = ratio - wholeRatio < std::numeric_limits<float>::epsilon();
    if (isWhole) {
        for (uint32_t factor = root; factor > 1; --factor) {
            if (wholeRatio % factor == 0 && wholeRatio / factor <= kDividerMax) {
                return give(factor, wholeRatio / factor);
            }
        }
    }

    const uint32_t smallestFactor = uint32_t(ratio / kDividerMax + 0.5L);
    if (smallestFactor > 1) {
        const uint32_t first = std::min(smallestFactor + 1, kDividerMax);
        return give(first, uint32_t(ratio / first));
    }

    const auto rounded = [](long double value) { return uint32_t(value + 0.5L); };
    uint32_t best = 1;
    long double bestError = 1;
    for (uint32_t factor = 2; factor <= rounded(std::sqrt(ratio)); ++factor) {
        const uint32_t product = factor * rounded(ratio / factor);
        if (product == rounded(ratio)) {
            best = factor;
            break;
        }
        const long double error = std::abs(product - ratio) / ratio;
        if (error < bestError) {
            bestError = error;
            best = factor;
        }
    }
    give(best, rounded(ratio / best));
}
