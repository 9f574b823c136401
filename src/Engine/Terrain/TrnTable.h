// The triangles into which a block of ground can be cut, and their numbers: made once, and the same for every block.
//
// A block is a square of 32 cells. It is cut in two ways at once. Squares: square 0 is the whole block, and q has the
// quarters 4q + 1 to 4q + 4, north-west, north-east, south-west, south-east, down to single cells. Triangles: 1 and 2 are
// the halves of a square, and n has the halves 2n + 1 and 2n + 2, down to half cells.
#pragma once

#include <array>
#include <cstdint>

constexpr uint32_t TRN_CELLS = 32;
constexpr uint32_t TRN_VERTICES = (TRN_CELLS + 1) * (TRN_CELLS + 1);
constexpr uint32_t TRN_SQUARES = 1365;
constexpr uint32_t TRN_SPLIT_SQUARES = 341;     // the others are single cells
constexpr uint32_t TRN_TRIANGLES = 4095;        // 0 is none

enum TrnSide : uint32_t
{
    TRN_WEST = 0,
    TRN_NORTH = 1,
    TRN_EAST = 2,
    TRN_SOUTH = 3,
    TRN_SIDES = 4
};
constexpr uint32_t TRN_ALL_SIDES = 15;     // a bit for each
constexpr TrnSide TrnOpposite(TrnSide side)
{
    return static_cast<TrnSide>(side ^ 2);
}

struct TrnPlace
{
    uint8_t column = 0, row = 0;     // in cells, from the north-west corner of the block
    bool operator==(const TrnPlace&) const = default;
};

struct TrnTriangle
{
    uint16_t apex = 0, left = 0, right = 0;     // vertices; the apex is the right angle
    uint16_t baseNeighbour = 0;                 // beyond the longest side; on the border, that of the next block
    uint8_t orientation = 0;                    // 0 to 7
    uint8_t extent = 0;                         // side of the square around it, in cells
    TrnPlace corner;                            // of that square
    bool isOnBorder = false;
};

struct TrnSquare
{
    TrnPlace corner;
    uint8_t size = 0;                        // cells
    uint8_t borders = 0;                     // a bit for each side that lies on the block's
    uint16_t firstBit = 0;                   // of its triangles in a split set
    uint16_t neighbours[TRN_SIDES] = {};     // of the same size; beyond the border, in the next block
};

// The order in which quarters are drawn: each shares a side with the one before it.
constexpr uint32_t TRN_QUARTER_ORDER[] = {0, 1, 3, 2};

// A stretch of a block's side that can be cut in its middle: 1 is all of it, and n has the halves 2n and 2n + 1, down to
// stretches of two cells.
constexpr uint32_t TRN_STRETCHES = 32;

struct TrnTables
{
    std::array<TrnPlace, TRN_VERTICES> vertexPlaces;                                  // by vertex
    std::array<std::array<uint16_t, TRN_CELLS + 1>, TRN_CELLS + 1> vertexNumbers;     // by row and column
    std::array<TrnTriangle, TRN_TRIANGLES> triangles;
    std::array<TrnSquare, TRN_SQUARES> squares;
    uint16_t sideTriangles[TRN_SIDES][TRN_STRETCHES];     // whose longest side is that stretch; counted from 0
};
const TrnTables& TrnGetTables();

uint32_t TrnSquareAt(uint32_t column, uint32_t row, uint32_t size);
