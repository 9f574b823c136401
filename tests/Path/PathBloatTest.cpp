#include "Engine/Path/PathFlood.h"
#include "Ground.h"

#include <functional>

namespace
{
constexpr uint32_t SIDE = 32;     // cells
constexpr Rect MAP = {-1536, -1536, 1536, 1536};

// A map whose ground has a height for each place, and what stands on it.
struct Land
{
    explicit Land(const std::function<float(const Vec2&)>& heightAt)
    {
        for (uint32_t row = 0; row < SIDE; ++row)
            for (uint32_t column = 0; column < SIDE; ++column)
                heights.push_back(
                    heightAt({MAP.x0 + 96 * static_cast<float>(column), MAP.y1 - 96 * static_cast<float>(row)}));
    }

    void AddLine(uint32_t plane, std::initializer_list<Vec2> points, uint32_t flags = 0, uint16_t portal = 0,
                 uint16_t otherPlane = 0)
    {
        for (const Vec2& point : points)
            vertices.push_back({{point.x, point.y, 0}, plane, flags, portal, otherPlane});
        vertices.back().flags = PATH_SOURCE_LAST;
    }

    // Empty when it can't be expanded.
    std::vector<uint8_t> Expand(uint32_t checksum = 0) const
    {
        const PathBuildInput input = {.rect = MAP,
                                      .columns = SIDE,
                                      .rows = SIDE,
                                      .heights = heights,
                                      .vertices = vertices,
                                      .partProps = props,
                                      .obstacles = obstacles};
        MsProgress progress;
        std::vector<uint8_t> full;
        ByteWriter out(full);
        return PathBloat(input, WriteCompactPaths(seeds, checksum), progress, out) ? full : std::vector<uint8_t>();
    }
    OwnedPaths Load() const
    {
        MsProgress progress;
        return PathImport({}, Expand(), progress);
    }

    std::vector<float> heights;
    std::vector<Vec2> seeds = {{0, 0}};
    std::vector<PathSourceVertex> vertices;
    std::vector<uint16_t> props;
    std::vector<PathCircle> obstacles;
};

bool CanWalk(const OwnedPaths& paths, const Vec2& point)
{
    return PathContainsPoint(*paths, MAP, {point.x, point.y});
}
}

TEST(PathBloat, WhatIsSteepOrDeepCannotBeWalked)
{
    // A hill with steep sides in the north-east, a lake in the south-west, and a plateau that nobody reaches.
    const Land land(
        [](const Vec2& at)
        {
            const auto within = [&](const Vec2& centre, float radius)
            { return Vec2LengthSquared(at - centre) < radius * radius; };
            return within({700, 700}, 300) ? -400.0f : within({-700, -700}, 400) ? 60.0f : 0.0f;
        });
    const OwnedPaths paths = land.Load();
    ASSERT_TRUE(paths);
    const struct
    {
        const char* what;
        Vec2 at;
        bool canWalk;
    } cases[] = {
        {"the middle", {10, 10}, true},          {"by the eastern edge", {1450, -1000}, true},
        {"off the map", {1700, 0}, false},       {"on the hill", {700, 700}, false},
        {"in the lake", {-700, -700}, false},    {"on the shore", {-700, -100}, true},
        {"behind the hill", {1300, 1300}, true},
    };
    for (const auto& c : cases)
        EXPECT_EQ(CanWalk(paths, c.at), c.canWalk) << c.what;

    const PathWalkGrid grid = PathGetWalkGrid(*paths, MAP);
    ASSERT_EQ(grid.columns, SIDE);
    ASSERT_EQ(grid.rows, SIDE);
    const auto at = [&](const Vec2& place)
    {
        return grid
            .cells[static_cast<size_t>((MAP.y1 - place.y) / 96) * SIDE + static_cast<size_t>((place.x - MAP.x0) / 96)];
    };
    for (const auto& c : cases)
    {
        if (c.at.x >= MAP.x1)
            continue;
        EXPECT_EQ(at(c.at), !c.canWalk) << c.what;
    }
}

TEST(PathBloat, TheWalkGridEndsWithTheMap)
{
    // Ground that goes on to the east and the south of the map, and some that lies to the west of it.
    PathPlane plane;
    plane.AddRectangle(100, -500, 1200, 860);
    plane.AddPoint(500, 500);
    plane.AddRectangle(-500, 100, -300, 700);
    plane.AddPoint(-400, 400);
    const Ground ground(plane);
    const PathWalkGrid grid = PathGetWalkGrid(*ground.paths, {0, 0, 960, 960});
    ASSERT_EQ(grid.columns, 10u);
    ASSERT_EQ(grid.rows, 10u);
    for (uint32_t row = 0; row < 10; ++row)
        for (uint32_t column = 0; column < 10; ++column)
            EXPECT_EQ(grid.cells[row * 10 + column], row == 0 || column == 0) << column << ' ' << row;
}

TEST(PathBloat, HousesFencesAndTreesStandInTheWay)
{
    Land land([](const Vec2&) { return 0.0f; });
    land.AddLine(0, {{100, 100}, {300, 100}, {300, 300}, {100, 300}, {100, 100}});
    land.AddLine(0, {{-1000, -500}, {1000, -500}});
    land.obstacles = {{{-300, 300}, 40}};
    // A bridge: its ends are doors, and the ground has the same doors.
    land.AddLine(1, {{-200, 600}, {200, 600}});
    land.AddLine(1, {{200, 700}, {-200, 700}});
    constexpr uint32_t door = PATH_SOURCE_PORTAL | PATH_SOURCE_SIDE_A | PATH_SOURCE_SIDE_B;
    land.AddLine(1, {{200, 600}, {200, 700}}, door, 1, 0);
    land.AddLine(1, {{-200, 700}, {-200, 600}}, door, 2, 0);
    land.AddLine(0, {{200, 600}, {200, 700}}, door, 1, 1);
    land.AddLine(0, {{-200, 700}, {-200, 600}}, door, 2, 1);
    land.vertices.push_back({{0, 650, 0}, 1, PATH_SOURCE_POINT, 0, 0});
    land.props = {0, 3};

    const OwnedPaths paths = land.Load();
    EXPECT_FALSE(paths);     // ground on both sides of a door to elsewhere: one couldn't tell where it leads
    // With the river's banks around it there is ground on one side only.
    land.AddLine(0, {{200, 700}, {200, 900}, {-200, 900}, {-200, 700}});
    land.AddLine(0, {{200, 600}, {200, 400}, {-200, 400}, {-200, 600}});
    const OwnedPaths good = land.Load();
    ASSERT_TRUE(good);
    EXPECT_FALSE(CanWalk(good, {200, 200}));
    EXPECT_FALSE(CanWalk(good, {-300, 320}));
    EXPECT_TRUE(CanWalk(good, {-300, 360}));
    EXPECT_TRUE(PathContainsPoint(*good, MAP, {0, 650, 1}));

    PathPos points[20];
    const size_t count = PathQueryPath(*good, {-500, 650}, {500, 650}, 5000, points);
    ASSERT_EQ(count, 3u);
    EXPECT_EQ(points[0].plane, 1u);
    EXPECT_EQ(points[2].Point(), (Vec2{500, 650}));
    // The fence has two ends.
    ASSERT_EQ(PathTraceDirection(*good, {0, -400}, {0, -1}, 500, PathTraceMode::STOP, points), 1u);
    EXPECT_NEAR(points[0].y, -500, 0.1f);
    EXPECT_EQ(PathQueryPath(*good, {0, -400}, {0, -600}, 5000, points), 2u);
}

TEST(PathBloat, TellsWhetherServersHaveTheSame)
{
    Land land([](const Vec2& at) { return at.x > 500 && at.y > 500 ? -500.0f : 0.0f; });
    const std::vector<uint8_t> full = land.Expand();
    const uint32_t checksum = PathComputeChecksum(full);
    EXPECT_NE(checksum, 0u);
    MsProgress progress;
    EXPECT_FALSE(PathIsInSync(*PathImport({}, full, progress)));
    EXPECT_TRUE(PathIsInSync(*PathImport({}, land.Expand(checksum), progress)));
    EXPECT_EQ(land.Expand(), full);

    land.props = {0, 4};     // no plane is there for it
    EXPECT_TRUE(land.Expand().empty());
    land.props = {};
    land.seeds = {{5000, 0}, {1e30f, 0}};     // off the map
    const OwnedPaths nowhere = land.Load();
    ASSERT_TRUE(nowhere);
    EXPECT_FALSE(CanWalk(nowhere, {10, 10}));
}

// Other compilers, settings and machines than those of the servers must come to the same. Whoever changes this number sends
// every map out anew.
TEST(PathBloat, BuildsTheSameGroundEverywhere)
{
    Land land(
        [](const Vec2& at)
        {
            const int column = static_cast<int>(at.x - MAP.x0) / 96, row = static_cast<int>(MAP.y1 - at.y) / 96;
            const int ridge = std::abs(column * 3 % 20 - 10), dale = std::abs(row * 2 % 14 - 7);
            return static_cast<float>(-15 * ridge - 22 * dale - column * row % 3 * 20);
        });
    land.AddLine(0, {{100.3f, -77.1f}, {333.3f, 401.7f}, {-620.9f, 15.2f}});
    land.seeds = {{-40, 700}, {0, 0}, {900, -1000}};
    land.obstacles = {{{-300, 300}, 40}};
    EXPECT_EQ(PathComputeChecksum(land.Expand()), 664480823u);
}

TEST(PathBloat, TriesOnceToBuildWhatCannotBeBuilt)
{
    const std::vector<float> heights(SIDE * SIDE);
    constexpr uint16_t props[] = {0, 7};     // no plane is there for it
    const PathBuildInput input = {.rect = MAP, .columns = SIDE, .rows = SIDE, .heights = heights, .partProps = props};
    constexpr Vec2 seeds[] = {{0, 0}};
    for (const bool isFirst : {true, false})
    {
        bool hasBegun = false;
        MsProgress progress([&](float) { hasBegun = true; });
        std::vector<uint8_t> full;
        ByteWriter out(full);
        EXPECT_FALSE(PathBloat(input, WriteCompactPaths(seeds), progress, out));
        EXPECT_EQ(hasBegun, isFirst);
    }
}

TEST(PathBloat, CountsOutlinesWheneverTheyAreTraced)
{
    const Land land([](const Vec2& at) { return std::abs(at.x) < 100 ? -2000.0f : 0.0f; });     // a ridge in the middle
    const PathBuildInput input = {.rect = MAP, .columns = SIDE, .rows = SIDE, .heights = land.heights};
    const auto stepsFrom = [&](std::initializer_list<Vec2> seeds)
    {
        PathBuildEffort effort;
        std::vector<PathBuildSegment> walls;
        EXPECT_TRUE(PathFloodTerrain(input, seeds, {}, effort, walls));
        return effort.steps;
    };
    constexpr Vec2 west = {-700, 0}, east = {700, 0};
    const uint64_t once = stepsFrom({west});
    EXPECT_GT(once, 0u);
    EXPECT_EQ(stepsFrom({west, west}), once);
    EXPECT_GT(stepsFrom({west, east}), 2 * once) << "the western one comes again";
}

// All of the ground would be traced anew for each that reaches more of it.
TEST(PathBloat, RefusesThousandsOfSeedsOnALargeMap)
{
    constexpr uint32_t side = 20 * SIDE;
    constexpr float half = 10 * MAP.x1;
    const std::vector<float> heights(side * side);
    const PathBuildInput input = {
        .rect = {-half, -half, half, half}, .columns = side, .rows = side, .heights = heights};
    MsProgress progress;
    std::vector<uint8_t> full;
    ByteWriter out(full);
    EXPECT_FALSE(PathBloat(input, WriteCompactPaths(std::vector<Vec2>(60'000)), progress, out));
}
