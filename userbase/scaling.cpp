// Value ranges and the scaling maps built from them: raw code to value for inputs, value to code for outputs.
#include <algorithm>
#include <array>
#include <cmath>
#include <initializer_list>
#include <limits>

#include <string.h>

#include "user/scale_map.h"
#include "user/zelutil.h"

namespace {

#pragma pack(push, 4)

// `MapFuncPiece` for any number of coefficients.
template <size_t count>
struct Piece {
    Piece(double limit, const std::array<double, count>& values)
        : upperLimit(limit)
        , coefficients(values)
    {
    }

    int32_t size = sizeof(Piece);
    int32_t degree = count - 1;
    double upperLimit;
    std::array<double, count> coefficients; // of x^0, x^1, ...
};

#pragma pack(pop)

static_assert(sizeof(Piece<2>) == sizeof(MapFuncPiece));

template <size_t count, class Range>
void writeTable(const Range& range, std::initializer_list<Piece<count>> pieces, SCALE_TABLE* table)
{
    table->VrgType = range.VrgType;
    table->Gain = range.Gain;
    table->PieceCount = uint32_t(pieces.size());
    memcpy(reinterpret_cast<char*>(table) + offsetof(SCALE_TABLE, Pieces), pieces.begin(),
           pieces.size() * sizeof(Piece<count>));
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
    writeTable<2>(range,
                  {{interval.low - halfStep, {codeBelow, 0}},
                   {interval.high - halfStep,
                    {range.VrgType == V_ExternalRefUnipolar ? 0 : zeroCode, interval.direction / step}}},
                  table);
}

template <class Item, class Field>
const Item* findItem(const Item* table, uint32_t count, Field Item::*field, Field wanted)
{
    const Item* end = table + count;
    const Item* item = std::find_if(table, end, [=](const Item& item) { return item.*field == wanted; });
    return item == end ? nullptr : item;
}

// The polynomial of slope * (x - zero) that `coefficients` give from the highest power down, rewritten as one
// of x with the constant first.
std::array<double, 5> substitute(const double (&coefficients)[5], double slope, double zero)
{
    std::array<double, 5> result = {};
    for (const double coefficient : coefficients) {
        for (size_t power = result.size() - 1; power > 0; --power) {
            result[power] = slope * (result[power - 1] - zero * result[power]);
        }
        result[0] = coefficient - slope * zero * result[0];
    }
    return result;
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

const RTD_INFO* RtdFindItemByVrgType(uint32_t vrgType, const RTD_INFO* table, uint32_t count)
{
    return findItem(table, count, &RTD_INFO::VrgType, vrgType);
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
    writeTable<2>(*vrg, {{codes, {vrg->RangeLow, (vrg->RangeHigh - vrg->RangeLow) / codes}}}, table);
}

void AiBuildMapFuncByCalParam(const VRG_INFO* vrg, uint32_t bits, uint32_t hi, uint32_t lo, double span,
                              double origin, SCALE_TABLE* table)
{
    const double step = span / (hi - lo);
    writeTable<2>(*vrg, {{codeCount(bits), {origin - step * lo, step}}}, table);
}

void AiBuildMapFuncByCalParamWithRangeRestriction(const VRG_INFO* vrg, uint32_t bits, uint32_t hi,
                                                  uint32_t lo, double span, double origin, SCALE_TABLE* table)
{
    const double step = span / (hi - lo);
    const double offset = origin - step * lo;
    writeTable<2>(*vrg,
                  {{0.5, {vrg->RangeLow, 0}},
                   {(vrg->RangeHigh - offset) / step, {offset, step}},
                   {codeCount(bits), {vrg->RangeHigh - step, 0}}},
                  table);
}

void AoBuildMapFuncByCalParam(const VRG_INFO* vrg, uint32_t hi, uint32_t lo, double span, double origin,
                              double lowOffset, SCALE_TABLE* table)
{
    const double step = span / (hi - lo);
    const double low = vrg->RangeLow + lowOffset;
    writeTable<2>(
        *vrg,
        {{low - step / 2, {lo + (low - origin) / step, 0}}, {vrg->RangeHigh, {lo - origin / step, 1 / step}}},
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
    writeTable<2>(*vrg,
                  {{vrg->RangeLow - step / 2, {double(codeOffset), 0}},
                   {vrg->RangeHigh - step / 2, {codeOffset - vrg->RangeLow / step, 1 / step}}},
                  table);
}

// Raw code to degrees: a polynomial below the middle breakpoint, one above it, and a constant past each end.
void RtdBuildMapFuncByCalParam(const RTD_INFO* rtd, uint32_t hi, uint32_t lo, SCALE_TABLE* table)
{
    const double ohmsPerCode = rtd->Span / (hi - lo);
    const double codeOfZero = lo - rtd->Offset / ohmsPerCode;
    const auto codeOf = [=](double ohms) { return lo + (ohms - rtd->Offset) / ohmsPerCode; };
    writeTable<5>(*rtd,
                  {{codeOf(rtd->Breakpoint[0]), {double(rtd->LowResult)}},
                   {codeOf(rtd->Breakpoint[1]), substitute(rtd->LowCoef, ohmsPerCode, codeOfZero)},
                   {codeOf(rtd->Breakpoint[2]), substitute(rtd->HighCoef, ohmsPerCode, codeOfZero)},
                   {std::numeric_limits<double>::max(), {double(rtd->HighResult)}}},
                  table);
}
