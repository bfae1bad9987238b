#include "drivers/common/analog/scale_map.h"

#include <limits>

ErrorCode ScaleMap::setPieces(const MapFuncPiece* pieces, uint32_t size)
{
    if (!pieces || size == 0) {
        m_given.clear();
        useBuilt();
        return Success;
    }
    if (CountOfMapFuncPieces(pieces, size) == 0) {
        return ErrorParamFmtUnexpted;
    }
    const auto* const bytes = reinterpret_cast<const uint8_t*>(pieces);
    give({bytes, bytes + size});
    return Success;
}

void ScaleMap::give(std::vector<uint8_t> pieces)
{
    if (!pieces.empty()) {
        m_given = std::move(pieces);
        const auto* const first = reinterpret_cast<const MapFuncPiece*>(m_given.data());
        use(first, CountOfMapFuncPieces(first, uint32_t(m_given.size())));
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
