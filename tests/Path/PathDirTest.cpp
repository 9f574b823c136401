#include "RandomGround.h"

TEST(PathDir, GoesUpToAWallOrAlongIt)
{
    // A room with a pillar, whose sides lean, and a level wall that sticks out from the left.
    PathPlane room;
    room.AddRectangle(0, 0, 1000, 1000);
    room.AddWall({500, 400}, {600, 500});
    room.AddWall({600, 500}, {500, 600});
    room.AddWall({500, 600}, {400, 500});
    room.AddWall({400, 500}, {500, 400});
    room.AddWall({0, 800}, {300, 800});
    room.AddPoint(50, 50);
    Ground ground(room);
    constexpr PathTraceMode stop = PathTraceMode::STOP, slide = PathTraceMode::SLIDE;
    const struct
    {
        const char* what;
        PathPos from;
        Vec2 direction;
        float distance;
        PathTraceMode mode;
        std::vector<Vec2> way;
    } cases[] = {
        {"nothing in the way", {100, 100}, {1, 1}, 141.42f, stop, {{200, 200}}},
        {"nowhere", {100, 100}, {1, 1}, 0, stop, {{100, 100}}},
        {"at a wall", {100, 100}, {-1, 0}, 500, stop, {{0, 100}}},
        {"at the pillar", {450, 100}, {0, 1}, 800, stop, {{450, 450}}},
        {"along a wall", {100, 100}, {-0.8f, 0.6f}, 325, slide, {{0, 175}, {0, 375}}},
        {"into a corner", {100, 100}, {-0.8f, -0.6f}, 2000, slide, {{0, 25}, {0, 0}}},
        {"round the pillar", {450, 100}, {0.0871557f, 0.9961947f}, 650, slide, {{478, 422}, {400, 500}, {419, 717}}},
        {"round a level wall", {200, 700}, {0.6f, 0.8f}, 325, slide, {{275, 800}, {300, 800}, {405, 940}}},
        {"along a level wall from its end", {300, 780}, {-0.6f, 0.8f}, 125, slide, {{285, 800}, {185, 800}}},
    };
    for (const auto& c : cases)
    {
        const std::vector<PathPos> way = ground.Go(c.from, c.direction, c.distance, c.mode);
        EXPECT_EQ(way.size(), c.way.size()) << c.what;
        for (size_t i = 0; i < way.size(); ++i)
            EXPECT_TRUE(i < c.way.size() && Vec2LengthSquared(way[i].Point() - c.way[i]) < 4)
                << c.what << ": " << way[i].x << ' ' << way[i].y;
    }
    PathPos point;
    EXPECT_EQ(PathTraceDirection(*ground.paths, {100, 100}, {}, 50, slide, std::span(&point, 1)), 1u);
    EXPECT_EQ(point.Point(), (Vec2{100, 100}));
}

TEST(PathDir, NeitherLeadsThroughWallsNorTooFar)
{
    for (const WallKind kind : {WallKind::RECTANGLES, WallKind::LATTICE, WallKind::LINES})
        for (uint32_t seed = 0; seed < 20; ++seed)
        {
            Ground ground = RandomGround(kind, 40, seed);
            Places places(seed);
            for (int i = 0; i < 100; ++i)
            {
                const Vec2 from = places.Next(), direction = places.Next();
                const float distance = places.Below(3000);
                const PathTraceMode mode = i % 2 ? PathTraceMode::SLIDE : PathTraceMode::STOP;
                if (PathFindTrapezoid(*ground.paths, {from.x, from.y}) == PATH_NONE)
                    continue;
                const std::vector<PathPos> way = ground.Go({from.x, from.y}, direction, distance, mode);
                EXPECT_FALSE(way.empty());
                EXPECT_EQ(CrossedWall(from, way, ground.walls), "") << Describe(kind, seed, from, direction, way);
                EXPECT_LE(LengthOf(from, way), distance + 1) << Describe(kind, seed, from, direction, way);
            }
        }
}

// Players ask again and again from where they are: at a wall, beside it, or half-way along it.
TEST(PathDir, NobodyGetsThroughAWallLittleByLittle)
{
    for (const WallKind kind : {WallKind::RECTANGLES, WallKind::LATTICE, WallKind::LINES})
        for (uint32_t seed = 0; seed < 10; ++seed)
        {
            Ground ground = RandomGround(kind, 40, seed);
            Places places(seed);
            for (int i = 0; i < 60; ++i)
            {
                const Vec2 start = places.Next(), goal = places.Next();
                if (PathFindTrapezoid(*ground.paths, {start.x, start.y}) == PATH_NONE)
                    continue;
                std::vector<PathPos> gone;
                PathPos at = {start.x, start.y};
                for (int step = 0; step < 10; ++step)
                {
                    std::vector<PathPos> way =
                        i % 2 ? ground.Go(at, goal, 40, PathTraceMode::SLIDE) : ground.Find(at, {goal.x, goal.y});
                    ASSERT_FALSE(way.empty());
                    if (i % 2 == 0)
                    {
                        // To somewhere on the first part of the way.
                        const Vec2 place = at.Point() + (way[0].Point() - at.Point()) * places.Below(1);
                        way = {{place.x, place.y}};
                    }
                    gone.insert(gone.end(), way.begin(), way.end());
                    at = {way.back().x, way.back().y};
                }
                EXPECT_EQ(CrossedWall(start, gone, ground.walls), "") << Describe(kind, seed, start, goal, gone);
            }
        }
}
