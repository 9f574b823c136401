#include "RandomGround.h"

namespace
{
// The length of the shortest way that turns at ends of walls; infinite when there is none.
double ShortestWay(const Vec2& from, const Vec2& to, std::span<const PathBuildSegment> walls)
{
    std::vector<Vec2> nodes = {from, to};
    for (const PathBuildSegment& wall : walls)
        for (const PathVertex& end : {wall.upper, wall.lower})
            nodes.push_back({static_cast<float>(end.x), static_cast<float>(end.y)});
    std::vector<double> costs(nodes.size(), std::numeric_limits<double>::infinity());
    std::vector<bool> isDone(nodes.size());
    costs[0] = 0;
    for (;;)
    {
        size_t best = nodes.size();
        for (size_t i = 0; i < nodes.size(); ++i)
            if (!isDone[i] && (best == nodes.size() || costs[i] < costs[best]))
                best = i;
        if (best == nodes.size() || best == 1 || std::isinf(costs[best]))
            return costs[1];
        isDone[best] = true;
        for (size_t i = 0; i < nodes.size(); ++i)
        {
            const PathPos end = {nodes[i].x, nodes[i].y};
            if (!isDone[i] && CrossedWall(nodes[best], std::span(&end, 1), walls).empty())
                costs[i] = std::min(costs[i], costs[best] + LengthOf(nodes[best], std::span(&end, 1)));
        }
    }
}
}

TEST(PathFind, FindsTheTrapezoidOfAPoint)
{
    for (const WallKind kind : {WallKind::RECTANGLES, WallKind::LATTICE, WallKind::LINES})
        for (uint32_t seed = 0; seed < 10; ++seed)
        {
            Ground ground = RandomGround(kind, 40, seed);
            Places places(seed);
            for (int i = 0; i < 200; ++i)
            {
                const Vec2 point = places.Next();
                const uint32_t found = PathFindTrapezoid(*ground.paths, {point.x, point.y});
                if (found == PATH_NONE)     // ground that no point reaches isn't kept
                    continue;
                EXPECT_LT(PathTrapezoidDist2(point, ground.paths->set.trapezoids[found]), 1e-4f)
                    << Describe(kind, seed, point, point, {});
            }
        }
}

TEST(PathFind, MovesOntoGroundThatIsNear)
{
    PathPlane room;
    room.AddRectangle(0, 0, 200, 100);
    room.AddPoint(50, 50);
    Ground ground(room);
    const struct
    {
        PathPos from;
        bool isFound;
        Vec2 to;
    } cases[] = {
        {{50, 60}, true, {50, 60}},     {{-49, 50}, true, {0.01f, 50}},   {{-51, 50}, false, {-51, 50}},
        {{100, 140}, true, {100, 100}}, {{230, 30}, true, {199.99f, 30}}, {{240, 140}, false, {240, 140}},
        {{50, 50, 1}, false, {50, 50}},
    };
    for (const auto& c : cases)
    {
        const PathPos found = PathSnap(*ground.paths, c.from);
        EXPECT_EQ(found.node != 0, c.isFound) << c.from.x << ' ' << c.from.y;
        EXPECT_NEAR(found.x, c.to.x, 0.001f);
        EXPECT_NEAR(found.y, c.to.y, 0.001f);
        EXPECT_EQ(found.plane, c.from.plane);
        EXPECT_EQ(PathContainsPoint(*ground.paths, {}, c.from), c.isFound && found.Point() == c.from.Point());
    }
}

TEST(PathFind, NoWayLeadsThroughAWall)
{
    for (const WallKind kind : {WallKind::RECTANGLES, WallKind::LATTICE, WallKind::LINES})
        for (uint32_t seed = 0; seed < 20; ++seed)
        {
            Ground ground = RandomGround(kind, 40, seed);
            Places places(seed);
            for (int i = 0; i < 100; ++i)
            {
                const Vec2 from = places.Next(), to = places.Next();
                const std::vector<PathPos> way = ground.Find({from.x, from.y}, {to.x, to.y});
                if (PathFindTrapezoid(*ground.paths, {from.x, from.y}) == PATH_NONE)
                    continue;
                EXPECT_EQ(CrossedWall(from, way, ground.walls), "") << Describe(kind, seed, from, to, way);
            }
        }
}

TEST(PathFind, WaysAreShort)
{
    double worst = 0, sum = 0;
    uint32_t count = 0;
    for (uint32_t seed = 0; seed < 8; ++seed)
    {
        Ground ground = RandomGround(WallKind::LINES, 12, seed);
        Places places(seed);
        for (int i = 0; i < 25; ++i)
        {
            const Vec2 from = places.Next(), to = places.Next();
            const std::vector<PathPos> way = ground.Find({from.x, from.y}, {to.x, to.y});
            const double shortest = ShortestWay(from, to, ground.walls);
            if (std::isinf(shortest) || way.empty() || PathFindTrapezoid(*ground.paths, {to.x, to.y}) == PATH_NONE)
                continue;
            EXPECT_EQ(way.back().Point(), to) << Describe(WallKind::LINES, seed, from, to, way);
            const double ratio = LengthOf(from, way) / shortest;
            worst = std::max(worst, ratio);
            sum += ratio;
            ++count;
        }
    }
    EXPECT_GT(count, 100u);
    EXPECT_LT(worst, 1.3);
    EXPECT_LT(sum / count, 1.02);
}

TEST(PathFind, AnswersTheNearestThatCanBeReached)
{
    PathPlane rooms;     // two, beside each other
    rooms.AddRectangle(0, 0, 1000, 1000);
    rooms.AddWall({500, 0}, {500, 1000});
    rooms.AddPoint(100, 100);
    rooms.AddPoint(900, 100);
    Ground ground(rooms);
    const struct
    {
        const char* what;
        PathPos from, to;
        float range;
        std::vector<Vec2> way;
    } cases[] = {
        {"straight on", {100, 100}, {400, 800}, 2000, {{400, 800}}},
        {"from beside the ground", {-20, 100}, {400, 800}, 2000, {{400, 800}}},
        {"to beside the ground", {100, 100}, {100, -30}, 2000, {{100, 0}}},
        {"up to the wall", {100, 500}, {900, 500}, 2000, {{500, 500}}},
        {"from nowhere", {-100, 100}, {400, 800}, 2000, {}},
        {"to where one stands", {100, 100}, {100, 100}, 2000, {{100, 100}}},
        {"straight above, on a plane that isn't there", {100, 100}, {100, 100, 3}, 2000, {{100, 100}}},
    };
    for (const auto& c : cases)
    {
        const std::vector<PathPos> way = ground.Find(c.from, c.to, c.range);
        ASSERT_EQ(way.size(), c.way.size()) << c.what;
        for (size_t i = 0; i < way.size(); ++i)
            EXPECT_LT(Vec2LengthSquared(way[i].Point() - c.way[i]), 1) << c.what << ": " << way[i].x << ' ' << way[i].y;
    }
}
