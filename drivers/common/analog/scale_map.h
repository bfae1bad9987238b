// The map of one analog channel between raw codes and physical values.
#ifndef SCALE_MAP_H
#define SCALE_MAP_H

#include <algorithm>
#include <span>
#include <vector>

#include "user/scale_map.h"
#include "user/zelutil.h"

// A flag of `PropAccess`: the driver takes a program's ranges for a while, or gives them back. Unlike a
// program's own change, that costs no channel the pieces that a client has given it.
constexpr uint32_t kBorrowRanges = 0x10000;

// A map belongs to a range and starts as that range's own; a client can put other pieces in its place.
// Inputs beyond the last piece give that piece's value at its end. Nearly every map is one straight line,
// which costs a comparison and a multiply-add.
class ScaleMap {
public:
    struct Line {
        double limit; // inputs up to this one lie on the line
        double offset;
        double slope;
    };

    // The range's own map. `builder` receives the table that one of the library's map builders shall fill.
    // What a client has given stays as long as the range does.
    template <class Builder>
    void build(Builder builder)
    {
        const uint32_t formerGain = gain();
        const ValueRange formerRange = range();
        builder(&m_built.table);
        if (gain() != formerGain || range() != formerRange) {
            m_given.clear();
        }
        if (!isGiven()) {
            useBuilt();
        }
    }

    // A client's pieces, in place of the range's own map. Without any, that one is back.
    ErrorCode setPieces(const MapFuncPiece* pieces, uint32_t size);
    // The bytes of these pieces, if there are any: to carry them over a change of range.
    const std::vector<uint8_t>& given() const { return m_given; }
    void give(std::vector<uint8_t> pieces);

    bool isGiven() const { return !m_given.empty(); }
    const MapFuncPiece* pieces() const { return m_pieces; }
    uint32_t pieceCount() const { return m_pieceCount; }
    uint32_t size() const { return SizeOfMapFuncPieces(m_pieces, m_pieceCount); }
    ValueRange range() const { return ValueRange(m_built.table.VrgType); }
    uint32_t gain() const { return m_built.table.Gain; }

    double operator()(double input) const
    {
        return input <= m_line.limit ? m_line.offset + m_line.slope * input
                                     : evaluateMap(m_pieces, m_pieceCount, std::min(input, m_end));
    }

    // The range's own map between its flat ends, whatever pieces a client has given.
    Line hardwareLine() const;
    // Where the last piece of the range's own map begins.
    double hardwareEnd() const;

    // The first piece when it is a line; else one that serves no input.
    const Line& line() const { return m_line; }

private:
    void use(const MapFuncPiece* pieces, uint32_t count);
    void useBuilt() { use(m_built.table.Pieces, m_built.table.PieceCount); }

    union {
        SCALE_TABLE table;
        uint8_t room[offsetof(SCALE_TABLE, Pieces) + 4 * 56]; // the largest: four pieces of the fourth degree
    } m_built = {};
    std::vector<uint8_t> m_given;
    const MapFuncPiece* m_pieces = nullptr; // of either
    uint32_t m_pieceCount = 0;
    double m_end = 0; // of the last piece
    Line m_line = {};
};

// A change of ranges that leaves every channel what a client has given it.
template <class Change>
ErrorCode keepGiven(std::span<ScaleMap> maps, Change change)
{
    std::vector<std::vector<uint8_t>> given(maps.size());
    std::ranges::transform(maps, given.begin(), &ScaleMap::given);
    const ErrorCode result = change();
    for (size_t channel = 0; channel < maps.size(); channel++) {
        maps[channel].give(std::move(given[channel]));
    }
    return result;
}

#endif
