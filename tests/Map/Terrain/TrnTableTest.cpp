#include "Engine/Terrain/TrnTable.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <bit>
#include <map>
#include <set>

namespace
{
const TrnTables& TABLES = TrnGetTables();

std::array<std::pair<int, int>, 3> CornersOf(uint32_t triangle)
{
    const TrnTriangle& t = TABLES.triangles[triangle];
    std::array<std::pair<int, int>, 3> corners;
    for (int i = 0; const uint16_t vertex : {t.apex, t.left, t.right})
        corners[static_cast<size_t>(i++)] = {TABLES.vertexPlaces[vertex].column, TABLES.vertexPlaces[vertex].row};
    return corners;
}
}

TEST(TrnTable, NumbersVerticesFromTheCoarseOnes)
{
    EXPECT_EQ(TABLES.vertexNumbers[32][32], 3);
    EXPECT_EQ(TABLES.vertexNumbers[16][16], 4);
    const TrnTriangle& seven = TABLES.triangles[7];
    EXPECT_EQ(seven.apex, 5);
    EXPECT_EQ(seven.left, 4);
    EXPECT_EQ(seven.right, 0);
    EXPECT_EQ(TABLES.vertexPlaces[5], (TrnPlace{0, 16}));
    EXPECT_EQ(TABLES.triangles[8].orientation, 2);
    EXPECT_EQ(TABLES.triangles[10].apex, 6);
    std::set<uint16_t> numbers;
    for (const auto& row : TABLES.vertexNumbers)
        numbers.insert(row.begin(), row.end());
    EXPECT_EQ(numbers.size(), TRN_VERTICES);
}

TEST(TrnTable, SmallestTrianglesAreTheHalfCells)
{
    std::set<std::array<std::pair<int, int>, 3>> halves;
    for (uint32_t i = 2047; i < TRN_TRIANGLES; ++i)
    {
        auto corners = CornersOf(i);
        EXPECT_EQ(TABLES.triangles[i].extent, 1);
        const auto [a, l, r] = corners;
        EXPECT_EQ(std::abs((l.first - a.first) * (r.second - a.second) - (l.second - a.second) * (r.first - a.first)),
                  1);
        std::ranges::sort(corners);
        halves.insert(corners);
    }
    EXPECT_EQ(halves.size(), 2048u);
}

TEST(TrnTable, NeighboursShareTheirLongestSide)
{
    EXPECT_EQ(TABLES.triangles[7].baseNeighbour, 14);
    EXPECT_EQ(TABLES.triangles[8].baseNeighbour, 9);
    for (uint32_t i = 1; i < TRN_TRIANGLES; ++i)
    {
        const TrnTriangle& triangle = TABLES.triangles[i];
        const TrnTriangle& neighbour = TABLES.triangles[triangle.baseNeighbour];
        ASSERT_EQ(neighbour.baseNeighbour, i);
        const bool isInner = triangle.orientation < TRN_SIDES || !triangle.isOnBorder;
        ASSERT_TRUE(!isInner ||
                    std::minmax(triangle.left, triangle.right) == std::minmax(neighbour.left, neighbour.right))
            << i;
    }
}

TEST(TrnTable, SquaresKnowTheirPlaces)
{
    EXPECT_EQ(TABLES.squares[21].size, 4);
    EXPECT_EQ(TABLES.squares[24].firstBit, 192);
    EXPECT_EQ(TABLES.squares[1].neighbours[TRN_WEST], 2);
    EXPECT_EQ(TABLES.squares[1].neighbours[TRN_NORTH], 3);
    std::map<uint32_t, uint32_t> bits;
    for (uint32_t i = 0; i < TRN_SQUARES; ++i)
    {
        const TrnSquare& square = TABLES.squares[i];
        ASSERT_EQ(TrnSquareAt(square.corner.column, square.corner.row, square.size), i);
        for (const uint32_t side : {TRN_WEST, TRN_NORTH, TRN_EAST, TRN_SOUTH})
            ASSERT_EQ(TABLES.squares[square.neighbours[side]].neighbours[TrnOpposite(static_cast<TrnSide>(side))], i);
        if (square.size == 1)
            ++bits[square.firstBit];
    }
    EXPECT_EQ(bits.size(), 1024u);     // no two cells share theirs
}

TEST(TrnTable, EachStretchOfASideHasItsTriangle)
{
    for (uint32_t side = 0; side < TRN_SIDES; ++side)
        for (uint32_t stretch = 1; stretch < TRN_STRETCHES; ++stretch)
        {
            const auto corners = CornersOf(TABLES.sideTriangles[side][stretch] + 1u);
            const int size = 32 / int(std::bit_floor(stretch)), first = int(stretch) * size - 32;
            const int across = side == TRN_EAST || side == TRN_SOUTH ? 32 : 0;
            std::set<std::pair<int, int>> ends = {corners[1], corners[2]};
            for (const int along : {first, first + size})
                EXPECT_TRUE(ends.contains(side % 2 ? std::pair(along, across) : std::pair(across, along)))
                    << side << ", " << stretch;
        }
}
