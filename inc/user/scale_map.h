// Evaluation of scaling maps: every sample that is converted goes through here, so it stays inline.
//
// A map is one or more pieces, back to back in memory (a piece's `Size` leads to the next one). The first
// piece whose `UpperLimit` is not below the input serves it, the last one also serves all inputs above.
#ifndef ZELK_SCALE_MAP_H
#define ZELK_SCALE_MAP_H

#include "zelkctrl.h"

inline const MapFuncPiece* nextPiece(const MapFuncPiece* piece)
{
    return reinterpret_cast<const MapFuncPiece*>(reinterpret_cast<const char*>(piece) + piece->Size);
}

// The pieces must be sound (`CountOfMapFuncPieces` tells) and at least one.
inline double evaluateMap(const MapFuncPiece* piece, uint32_t pieceCount, double input)
{
    for (; pieceCount > 1 && piece->UpperLimit < input; --pieceCount) {
        piece = nextPiece(piece);
    }
    if (piece->Degree == 1) { // nearly all of them, and a third faster without the loop
        return piece->Coef[0] + piece->Coef[1] * input;
    }
    double result = piece->Coef[piece->Degree];
    for (int32_t i = piece->Degree - 1; i >= 0; --i) {
        result = result * input + piece->Coef[i];
    }
    return result;
}

#endif
