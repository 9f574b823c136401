#include "Engine/Path/PathObstacle.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <random>

namespace
{
constexpr Rect MAP = {-3000, -2000, 3500, 2100};     // no whole number of cells

std::vector<uint8_t> Write(const PathObstacleGrid& grid)
{
    std::vector<uint8_t> bytes;
    ByteWriter out(bytes);
    PathObstacleWrite(grid, out);
    return bytes;
}
}

TEST(PathObstacle, TellsWhatIsMetFirst)
{
    const PathCircle trees[] = {{{0, 0}, 20}, {{300, 5}, 10}, {{2800, 0}, 30}, {{50, 50}, 0}};
    const PathObstacleGrid grid = PathObstacleBuild(MAP, trees);
    constexpr float never = std::numeric_limits<float>::infinity();
    const struct
    {
        const char* what;
        Vec2 from, motion;
        float distance, centre;
    } cases[] = {
        {"towards two", {-130, 0}, {1, 0}, 100, 0}, {"by a longer step", {-130, 0}, {50, 0}, 2, 0},
        {"past all", {-130, 45}, {1, 0}, never, 0}, {"away from it", {-130, 0}, {-1, 0}, never, 0},
        {"from within", {-25, 0}, {1, 0}, 0, 0},    {"out of it", {-25, 0}, {-1, 0}, never, 0},
        {"far on", {1000, 0}, {1, 0}, 1760, 2800},  {"nowhere", {-130, 0}, {0, 0}, never, 0},
    };
    for (const auto& c : cases)
    {
        const PathTouch touch = PathObstacleSweep(grid, MAP, c.from, c.motion, 10, MAP);
        if (std::isinf(c.distance))
            EXPECT_TRUE(std::isinf(touch.distance)) << c.what;
        else
            EXPECT_NEAR(touch.distance, c.distance, 0.01f) << c.what;
        EXPECT_EQ(touch.obstacle.centre.x, c.centre) << c.what;
    }
    EXPECT_TRUE(PathObstacleContains(grid, MAP, {310, 6}) == false && PathObstacleContains(grid, MAP, {309, 6}));
    EXPECT_FALSE(PathObstacleContains(grid, MAP, {50, 50}));
    EXPECT_FALSE(PathObstacleContains(grid, MAP, {4000, 0}));
}

TEST(PathObstacle, FindsAsMuchAsWhoeverLooksAtAll)
{
    std::mt19937 random(3);
    const auto between = [&](float low, float high)
    { return std::uniform_real_distribution<float>(low, high)(random); };
    std::vector<PathCircle> trees;
    for (int i = 0; i < 600; ++i)
        trees.push_back({{between(MAP.x0, MAP.x1), between(MAP.y0, MAP.y1)}, between(5, 60)});
    const PathObstacleGrid made = PathObstacleBuild(MAP, trees);
    const std::vector<uint8_t> bytes = Write(made);
    PathObstacleGrid grid;
    ByteReader in(bytes);
    ASSERT_TRUE(PathObstacleRead(in, grid) && in.AtEnd());

    int isFirst = 0;
    for (int i = 0; i < 2000; ++i)
    {
        const Vec2 from = {between(MAP.x0, MAP.x1), between(MAP.y0, MAP.y1)};
        const auto holds = [&](const PathCircle& tree)
        { return Vec2LengthSquared(tree.centre - from) < tree.radius * tree.radius; };
        EXPECT_EQ(PathObstacleContains(grid, MAP, from), std::ranges::any_of(trees, holds));

        // Of those in the next cell, the nearest may be one that lies behind others in the cell after it.
        const float angle = between(0, 6.28f), radius = 12;
        const Vec2 motion = {std::cos(angle), std::sin(angle)};
        float first = std::numeric_limits<float>::infinity();
        for (const PathCircle& tree : trees)
        {
            const Vec2 way = tree.centre - from;
            const float ahead = Vec2Dot(way, motion), reach = radius + tree.radius,
                        beside = reach * reach - (Vec2LengthSquared(way) - ahead * ahead);
            if (ahead > 0 && beside > 0)
                first = std::min(first, std::max(ahead - std::sqrt(beside), 0.0f));
        }
        const float found = PathObstacleSweep(grid, MAP, from, motion, radius, MAP).distance;
        EXPECT_EQ(std::isinf(first), std::isinf(found)) << from.x << ' ' << from.y << ' ' << angle;
        EXPECT_GE(found, first - 0.1f);
        isFirst += found < first + 0.1f || std::isinf(first);
    }
    EXPECT_GT(isFirst, 1950);
}

TEST(PathObstacle, LeavesOutWhatFilesCannotCount)
{
    const std::vector<PathCircle> forest(70'000, PathCircle{{0, 0}, 10});
    const PathObstacleGrid grid = PathObstacleBuild(MAP, forest);
    for (const PathObstacleGrid::Cell& cell : grid.cells)
        EXPECT_LE(cell.count, 255u);
    const std::vector<uint8_t> bytes = Write(grid);
    PathObstacleGrid read;
    ByteReader in(bytes);
    EXPECT_TRUE(PathObstacleRead(in, read));
    EXPECT_EQ(read.circles.size(), grid.circles.size());

    for (size_t length = 0; length < 60; ++length)
    {
        ByteReader cut(std::span<const uint8_t>(bytes).first(length));
        EXPECT_FALSE(PathObstacleRead(cut, read));
    }
}
