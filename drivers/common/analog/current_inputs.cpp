#include "drivers/common/analog/current_inputs.h"

namespace {

bool isCurrent(const VRG_INFO& range)
{
    return range.VrgType == mA_0To20 || range.VrgType == mA_4To20;
}

} // namespace

double unitsPerVolt(const VRG_INFO& range)
{
    return isCurrent(range) ? 2 : 1;
}

void addSecondPiece(const VRG_INFO& range, SCALE_TABLE* table)
{
    constexpr int32_t kSize = sizeof(MapFuncPiece);
    MapFuncPiece* pieces = table->Pieces;
    const double codes = pieces[0].UpperLimit;
    const double offset = pieces[0].Coef[0] * unitsPerVolt(range);
    const double slope = pieces[0].Coef[1] * unitsPerVolt(range);
    if (isCurrent(range)) {
        const double lowest = range.VrgType == mA_4To20 ? 4 : 0;
        pieces[0] = {kSize, 1, (lowest - offset) / slope, {lowest, 0}};
        pieces[1] = {kSize, 1, codes, {offset, slope}};
    } else {
        pieces[1] = {kSize, 1, codes - 1, {range.RangeHigh, 0}};
    }
    table->PieceCount = 2;
}
