#include "drivers/common/analog/scale_map.h"

#include <string.h>

#include <limits>
#include <new>

ErrorCode ScaleMap::setPieces(const MapFuncPiece* pieces, uint32_t size)
{
    if (!pieces || size == 0) {
        m_given = {};
        useBuilt();
        return Success;
    }
    const uint32_t count = CountOfMapFuncPieces(pieces, size);
    if (count == 0) {
        return ErrorParamFmtUnexpted;
    }
    std::unique_ptr<uint8_t[]> copy(new (std::nothrow) uint8_t[size]);
    if (!copy) {
        return ErrorMemoryNotEnough;
    }
    memcpy(copy.get(), pieces, size);
    give({std::move(copy), count});
    return Success;
}

void ScaleMap::give(const Given& given)
{
    if (given.pieces) {
        m_given = given;
        use(reinterpret_cast<const MapFuncPiece*>(m_given.pieces.get()), m_given.count);
    }
}

ScaleMap::Line ScaleMap::hardwareLine() const
{
    const MapFuncPiece* piece = m_built.table.Pieces;
    for (uint32_t left = m_built.table.PieceCount; left > 1 && piece->Coef[1] == 0; left--) {
        piece = nextPiece(piece);
    }
    return {piece->UpperLimit, piece->Coef[0], piece->Coef[1]};
}

double ScaleMap::hardwareEnd() const
{
    const MapFuncPiece* piece = m_built.table.Pieces;
    for (uint32_t left = m_built.table.PieceCount; left > 2; left--) {
        piece = nextPiece(piece);
    }
    return piece->UpperLimit;
}

void ScaleMap::use(const MapFuncPiece* pieces, uint32_t count)
{
    m_pieces = pieces;
    m_pieceCount = count;
    if (pieces->Degree == 1) {
        m_line = {pieces->UpperLimit, pieces->Coef[0], pieces->Coef[1]};
    } else {
        m_line = {-std::numeric_limits<double>::infinity(), 0, 0};
    }
    for (; count > 1; --count) {
        pieces = nextPiece(pieces);
    }
    m_end = pieces->UpperLimit;
}
