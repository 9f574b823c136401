#include "Engine/Terrain/TrnTable.h"

#include <algorithm>
#include <iterator>

namespace
{
constexpr uint32_t NO_VERTEX = 0xFFFF;

// Of the two halves, by the orientation of the whole.
constexpr uint8_t HALF_ORIENTATIONS[8][2] = {{4, 5}, {6, 7}, {7, 4}, {5, 6}, {0, 2}, {3, 0}, {1, 3}, {2, 1}};

// Triangles above level 1 in the order of their numbers, so that wholes come before their halves.
template <typename Visit>
constexpr void ForEachTriangle(Visit&& visit)
{
    for (uint32_t level = 2, first = 7; first < TRN_TRIANGLES; ++level, first = 2 * first + 1)
        for (uint32_t number = first; number < 2 * first + 1; ++number)
            visit(number, level);
}

constexpr void SetNeighbours(TrnTables& tables)
{
    constexpr uint16_t FIRST[] = {0, 2, 1, 5, 6, 3, 4};
    for (uint32_t i = 1; i < std::size(FIRST); ++i)
    {
        tables.triangles[i].baseNeighbour = FIRST[i];
        tables.triangles[i].isOnBorder = true;
        tables.triangles[i].extent = TRN_CELLS;
    }
    ForEachTriangle(
        [&](uint32_t number, uint32_t level)
        {
            TrnTriangle& triangle = tables.triangles[number];
            const uint32_t parent = (number - 1) / 2, grandparent = (parent - 1) / 2;
            const uint32_t across = 4u * tables.triangles[grandparent].baseNeighbour;
            const uint32_t place = number - (4 * grandparent + 3);     // among the four quarters
            const uint32_t neighbours[] = {across + 6, number + 1, number - 1, across + 3};
            const bool isInner = (place == 1 || place == 2) && level % 2;
            triangle.baseNeighbour = static_cast<uint16_t>(neighbours[place]);
            triangle.isOnBorder = !isInner && tables.triangles[parent].isOnBorder;
            triangle.extent = static_cast<uint8_t>(TRN_CELLS >> level / 2);
        });
}

// Each triangle above level 1 is cut off at the middle of its whole's longest side. The vertex there is the first that
// isn't numbered yet, unless the other half, or those beyond the side, brought it already.
constexpr void SetVertices(TrnTables& tables)
{
    constexpr TrnPlace FIRST_PLACES[] = {{0, 32}, {0, 0}, {32, 0}, {32, 32}, {16, 16}};
    constexpr uint16_t FIRST_CORNERS[][3] = {{}, {1, 2, 0}, {3, 0, 2}, {4, 0, 1}, {4, 1, 2}, {4, 2, 3}, {4, 3, 0}};
    constexpr uint8_t FIRST_ORIENTATIONS[] = {0, 0, 1, 4, 5, 6, 7};
    std::copy(std::begin(FIRST_PLACES), std::end(FIRST_PLACES), tables.vertexPlaces.begin());
    for (uint32_t i = 1; i < std::size(FIRST_CORNERS); ++i)
    {
        TrnTriangle& triangle = tables.triangles[i];
        triangle.apex = FIRST_CORNERS[i][0];
        triangle.left = FIRST_CORNERS[i][1];
        triangle.right = FIRST_CORNERS[i][2];
        triangle.orientation = FIRST_ORIENTATIONS[i];
    }

    std::array<uint16_t, TRN_TRIANGLES> middles;     // by the whole
    middles.fill(NO_VERTEX);
    uint16_t count = std::size(FIRST_PLACES);
    ForEachTriangle(
        [&](uint32_t number, uint32_t level)
        {
            const uint32_t parent = (number - 1) / 2;
            const TrnTriangle& whole = tables.triangles[parent];
            if (middles[parent] == NO_VERTEX)
            {
                const TrnPlace left = tables.vertexPlaces[whole.left], right = tables.vertexPlaces[whole.right];
                tables.vertexPlaces[count] = {static_cast<uint8_t>((left.column + right.column) / 2),
                                              static_cast<uint8_t>((left.row + right.row) / 2)};
                middles[parent] = count;
                // Wholes of odd levels may have their longest side on the border.
                if (level % 2 || !whole.isOnBorder)
                    middles[whole.baseNeighbour] = count;
                ++count;
            }
            const uint16_t middle = middles[parent];
            const bool isFirst = number % 2, isLeft = isFirst == (level % 2 == 0);
            TrnTriangle& half = tables.triangles[number];
            half.apex = middle;
            half.left = isLeft ? whole.apex : whole.right;
            half.right = isLeft ? whole.left : whole.apex;
            half.orientation = HALF_ORIENTATIONS[whole.orientation][!isFirst];
        });
    for (uint16_t i = 0; i < TRN_VERTICES; ++i)
        tables.vertexNumbers[tables.vertexPlaces[i].row][tables.vertexPlaces[i].column] = i;
}

constexpr void SetCorners(TrnTables& tables)
{
    ForEachTriangle(
        [&](uint32_t number, uint32_t level)
        {
            TrnTriangle& triangle = tables.triangles[number];
            if (level % 2)
            {
                triangle.corner = tables.triangles[(number - 1) / 2].corner;
                return;
            }
            const TrnPlace a = tables.vertexPlaces[triangle.apex], l = tables.vertexPlaces[triangle.left],
                           r = tables.vertexPlaces[triangle.right];
            triangle.corner = {std::min({a.column, l.column, r.column}), std::min({a.row, l.row, r.row})};
        });
}

constexpr void SetSquares(TrnTables& tables)
{
    tables.squares[0].size = TRN_CELLS;
    tables.squares[0].borders = (1 << TRN_SIDES) - 1;
    for (uint32_t number = 1; number < TRN_SQUARES; ++number)
    {
        const TrnSquare& whole = tables.squares[(number - 1) / 4];
        const uint32_t quarter = (number - 1) % 4, x = quarter & 1, y = quarter >> 1;
        TrnSquare& square = tables.squares[number];
        const uint32_t size = whole.size / 2u;
        square.size = static_cast<uint8_t>(size);
        square.corner = {static_cast<uint8_t>(whole.corner.column + x * size),
                         static_cast<uint8_t>(whole.corner.row + y * size)};
        square.firstBit = static_cast<uint16_t>(whole.firstBit + quarter * 4 * size * size);
        for (const TrnSide side : {x ? TRN_EAST : TRN_WEST, y ? TRN_SOUTH : TRN_NORTH})
            square.borders = static_cast<uint8_t>(square.borders | (whole.borders & 1 << side));
        for (uint32_t side = 0; side < TRN_SIDES; ++side)
        {
            const bool isAcross = side % 2 == 0;     // west and east
            const uint32_t neighbour = quarter ^ (isAcross ? 1 : 2);
            const bool isInside = isAcross ? (x == 1) == (side == TRN_WEST) : (y == 1) == (side == TRN_NORTH);
            const uint32_t around = isInside ? (number - 1) / 4 : whole.neighbours[side];
            square.neighbours[side] = static_cast<uint16_t>(4 * around + 1 + neighbour);
        }
    }
}

constexpr void SetSideTriangles(TrnTables& tables)
{
    for (uint32_t number = 1; number < TRN_TRIANGLES; ++number)
    {
        const TrnTriangle& triangle = tables.triangles[number];
        if (triangle.orientation < TRN_SIDES || !triangle.isOnBorder)
            continue;
        const uint32_t side = triangle.orientation - TRN_SIDES;
        const uint32_t first = side % 2 ? triangle.corner.column : triangle.corner.row;
        tables.sideTriangles[side][(TRN_CELLS + first) / triangle.extent] = static_cast<uint16_t>(number - 1);
    }
}

TrnTables MakeTables()
{
    TrnTables tables{};
    SetNeighbours(tables);
    SetVertices(tables);
    SetCorners(tables);
    SetSquares(tables);
    SetSideTriangles(tables);
    return tables;
}
}

uint32_t TrnSquareAt(uint32_t column, uint32_t row, uint32_t size)
{
    uint32_t first = 0, place = 0;     // of all squares of that size; among them
    for (uint32_t half = TRN_CELLS / 2; half >= size; half /= 2)
        first = 4 * first + 1;
    for (uint32_t bit = 0; size << bit < TRN_CELLS; ++bit)
        place |= (column / size >> bit & 1) << 2 * bit | (row / size >> bit & 1) << (2 * bit + 1);
    return first + place;
}

const TrnTables& TrnGetTables()
{
    static const TrnTables tables = MakeTables();
    return tables;
}
