#include "Ground.h"
#include "RandomWalls.h"

#include "Base/rtl/Crc.h"

#include <set>

namespace
{
PathBuildSegment Wall(const PathVertex& a, const PathVertex& b)
{
    return PathBuildSegment::Between(a, b);
}

// As text: "0+" is a new vertex at the upper end, "0.5=" an old one in the middle, from which a repeated part goes on.
std::string Describe(std::span<const PathCut> cuts)
{
    std::ostringstream out;
    for (const PathCut& cut : cuts)
        out << cut.place << (cut.isNewVertex ? "+" : "") << (cut.isRepeated ? "=" : "") << ' ';
    return out.str();
}

class Random
{
public:
    explicit Random(uint32_t seed) : m_random(seed) {}
    double Below(double most) { return std::uniform_real_distribution<double>(0, most)(m_random); }

private:
    std::mt19937 m_random;
};

double DistanceFrom(const PathBuildSegment& wall, const PathVertex& point)
{
    return wall.Side(point) / std::hypot(wall.along.x, wall.along.y);
}

// Whether a wall comes near a short way.
bool IsNear(const PathBuildSegment& wall, const PathVertex& from, const PathVertex& to)
{
    constexpr double near = 0.1;
    const auto isBetween = [](double a, double b) { return std::min(a, b) < near && std::max(a, b) > -near; };
    const PathBuildSegment way = Wall(from, to);
    return isBetween(DistanceFrom(wall, from), DistanceFrom(wall, to)) &&
           isBetween(DistanceFrom(way, wall.upper), DistanceFrom(way, wall.lower));
}

// Whether one gets from one trapezoid to another at the heights between two points.
bool AreLinked(const PathBuildTrapezoid* from, const PathBuildTrapezoid* to, double low, double high)
{
    std::set<const PathBuildTrapezoid*> seen = {from};
    for (std::vector<const PathBuildTrapezoid*> open = {from}; !open.empty();)
    {
        const PathBuildTrapezoid* trapezoid = open.back();
        open.pop_back();
        if (trapezoid == to)
            return true;
        for (const PathBuildTrapezoid::End& end : trapezoid->ends)
            for (const PathBuildTrapezoid* next : end.neighbours)
                if (next && next->Top() > low - PATH_BUILD_TOLERANCE && next->Bottom() < high + PATH_BUILD_TOLERANCE &&
                    seen.insert(next).second)
                    open.push_back(next);
    }
    return false;
}
}

TEST(PathBuild, CutsWallsWhereTheyMeet)
{
    const PathBuildSegment middle = Wall({0, 50}, {0, -50});
    const struct
    {
        const char* what;
        std::vector<PathBuildSegment> earlier;
        PathBuildSegment wall;
        const char* cuts;
    } cases[] = {
        {"the first one", {}, middle, "0+ 1+ "},
        {"begins on another", {Wall({-50, 50}, {50, 50})}, middle, "0+ 1+ "},
        {"begins where another does", {Wall({0, 50}, {50, 50})}, middle, "0 1+ "},
        {"crosses another", {Wall({-50, 0}, {50, 10})}, middle, "0+ 0.45+ 1+ "},
        {"passes the end of another", {Wall({0, 0}, {50, 0})}, middle, "0+ 0.5 1+ "},
        {"misses another", {Wall({10, 0}, {50, 0})}, middle, "0+ 1+ "},
        {"is there already", {middle}, middle, ""},
        {"lies on a longer one", {Wall({0, 80}, {0, -60})}, middle, ""},
        {"lies on two that touch", {Wall({0, 80}, {0, 10}), Wall({0, 10}, {0, -60})}, middle, ""},
        {"begins on one in its direction", {Wall({0, 80}, {0, 0})}, middle, "0.5 1+ "},
        {"repeats a shorter one", {Wall({0, 20}, {0, -20})}, middle, "0+ 0.3= 0.7 1+ "},
    };
    for (const auto& c : cases)
    {
        PathBsp walls;
        for (const PathBuildSegment& earlier : c.earlier)
            walls.Insert(earlier);
        EXPECT_EQ(Describe(walls.Insert(c.wall)), c.cuts) << c.what;
    }
}

TEST(PathBuild, TrapezoidsAreTheGroundBetweenWalls)
{
    for (const WallKind kind : {WallKind::RECTANGLES, WallKind::LATTICE, WallKind::LINES})
        for (const size_t count : {1, 10, 50})
            for (uint32_t seed = 0; seed < 8; ++seed)
            {
                SCOPED_TRACE(testing::Message() << "kind " << int(kind) << ", " << count << " walls, seed " << seed);
                const std::vector<PathBuildSegment> walls = RandomWalls(kind, count, seed);
                MsProgress progress;
                PathBuildEffort effort;
                PathBuild first(effort), second(effort);
                PathBuild& build = first.AddWalls(walls, PathBuild::Repeats::KEEP, progress) ? first : second;
                if (&build == &second)
                {
                    ASSERT_TRUE(second.AddWalls(walls, PathBuild::Repeats::SKIP, progress));
                }

                for (const PathBuildTrapezoid& trapezoid : build.Trapezoids())
                    for (const PathEnd end : {PATH_TOP, PATH_BOTTOM})
                        for (const PathBuildTrapezoid* neighbour : trapezoid.ends[end].neighbours)
                            if (neighbour)
                            {
                                const auto& back = neighbour->ends[end == PATH_TOP ? PATH_BOTTOM : PATH_TOP].neighbours;
                                ASSERT_TRUE(back[0] == &trapezoid || back[1] == &trapezoid);
                            }

                Random random(seed);
                for (int i = 0; i < 100; ++i)
                {
                    const PathVertex point = {random.Below(1998) - 999, random.Below(1998) - 999};
                    const PathBuildTrapezoid* trapezoid = build.Locate(point);
                    ASSERT_TRUE(trapezoid);
                    const double height = trapezoid->Top() - trapezoid->Bottom();
                    const double place = (point.y - trapezoid->Bottom()) / height;
                    const auto sideAt = [&](PathSide side) {
                        return std::lerp(trapezoid->ends[PATH_BOTTOM].x[side], trapezoid->ends[PATH_TOP].x[side],
                                         place);
                    };
                    EXPECT_TRUE(place >= -0.01 / height && place <= 1 + 0.01 / height) << point.x << ' ' << point.y;
                    EXPECT_TRUE(point.x >= sideAt(PATH_LEFT) - 0.02 && point.x <= sideAt(PATH_RIGHT) + 0.02)
                        << point.x << ' ' << point.y;

                    // A few steps on, if no wall is in the way.
                    const double angle = random.Below(6.2831853), length = 1 + random.Below(40);
                    const PathVertex to = {point.x + length * std::cos(angle), point.y + length * std::sin(angle)};
                    if (std::ranges::none_of(walls, [&](const auto& wall) { return IsNear(wall, point, to); }))
                    {
                        EXPECT_TRUE(
                            AreLinked(trapezoid, build.Locate(to), std::min(point.y, to.y), std::max(point.y, to.y)))
                            << point.x << ' ' << point.y << " to " << to.x << ' ' << to.y;
                    }
                }
            }
}

TEST(PathBuild, TriesAgainWhenRepeatedWallsDontFit)
{
    PathPlane plane;
    plane.AddWall({-96, 96}, {96, -192});
    plane.AddWall({0, 0}, {-96, 0});
    plane.AddWall({96, 0}, {-96, 0});
    MsProgress progress;
    PathBuildEffort effort;
    PathBuild first(effort), second(effort);
    EXPECT_FALSE(first.AddWalls(plane.walls, PathBuild::Repeats::KEEP, progress));
    EXPECT_TRUE(second.AddWalls(plane.walls, PathBuild::Repeats::SKIP, progress));

    plane.AddRectangle(-300, -300, 300, 300);
    plane.AddPoint(200, 200);
    Ground ground(plane);
    EXPECT_NEAR(ground.Go({50, 100}, {0, -1}, 300, PathTraceMode::STOP).back().y, 0, 0.1);
}

TEST(PathBuild, RefusesWhatIsNoGround)
{
    const struct
    {
        const char* what;
        PathVertex point;
        double top;
        bool isGood;
    } cases[] = {
        {"a room", {0, 0}, 100, true},
        {"a room that is open", {0, 0}, 150, false},
        {"nothing that a point lies in", {1e300, 0}, 100, false},
        {"walls out of reach", {0, 0}, 1e30, false},
        {"walls that are nowhere", {0, 0}, std::numeric_limits<double>::quiet_NaN(), false},
    };
    for (const auto& c : cases)
    {
        PathPlane plane;
        plane.AddWall({-100, -100}, {100, -100});
        plane.AddWall({100, -100}, {100, 100});
        plane.AddWall({100, c.top}, {-100, 100});
        plane.AddWall({-100, 100}, {-100, -100});
        plane.AddPoint(c.point.x, c.point.y);
        EXPECT_EQ(!WritePaths(std::span(&plane, 1)).empty(), c.isGood) << c.what;
    }

    PathPlane endless;
    endless.AddRectangle(0, 0, 2e6, 100);
    endless.AddPoint(50, 50);
    EXPECT_TRUE(WritePaths(std::span(&endless, 1)).empty()) << "larger than any map";
}

TEST(PathBuild, RefusesThousandsOfWallsThatAllCrossEachOther)
{
    PathPlane plane;
    for (int i = 0; i < 3000; ++i)
        plane.AddWall({-100'000.0 + 7 * i, -100'000}, {100'000.0 - 11 * i, 100'000.0 + i});
    plane.AddPoint(0, 0);
    EXPECT_TRUE(WritePaths(std::span(&plane, 1)).empty());
}

// The game stands still while it expands a map.
TEST(PathBuild, RefusesWhatTakesLongerThanAnyGround)
{
    const struct
    {
        const char* what;
        PathBuildEffort effort;
        bool isTooMuch;
    } cases[] = {
        {"the largest map, all hills", {122'983, 10'783'377, 1'180'723}, false},
        {"the same with 20,000 houses", {202'983, 19'527'321, 1'855'399}, false},
        {"a spike in every fourth cell", {612'485, 71'409'485, 5'379'859}, true},
        {"walls that all cross each other", {3'000, 2'000'000, 250'000}, true},
    };
    for (const auto& c : cases)
        EXPECT_EQ(c.effort.IsTooMuch(), c.isTooMuch) << c.what;
}

TEST(PathBuild, ComparesWallsThatComeAgainWithNoOthers)
{
    const std::vector<PathBuildSegment> walls = RandomWalls(WallKind::RECTANGLES, 100, 1);
    PathBsp earlier;
    for (const PathBuildSegment& wall : walls)
        earlier.Insert(wall);
    EXPECT_GT(earlier.TakeCompared(), 0u);
    for (const PathBuildSegment& wall : walls)
        EXPECT_TRUE(earlier.Insert(wall).empty());
    EXPECT_EQ(earlier.TakeCompared(), 0u);
}

// A lattice on a bridge is no mistake. But on each of thousands of bridges?
TEST(PathBuild, CountsThePlanesOfAMapTogether)
{
    PathPlane bridge;
    for (int i = 0; i <= 60; ++i)
    {
        bridge.AddWall({20.0 * i, 0}, {20.0 * i, 1200});
        bridge.AddWall({0, 20.0 * i}, {1200, 20.0 * i});
    }
    bridge.AddPoint(10, 10);
    std::vector<PathPlane> bridges(1, bridge);
    EXPECT_FALSE(WritePaths(bridges).empty());
    bridges.resize(1000, bridge);
    EXPECT_TRUE(WritePaths(bridges).empty());
}

// Two rooms on planes of their own meet at x = 0, where each has a door.
TEST(PathBuild, DoorsAreOpenWhereBothSidesHaveThem)
{
    const struct
    {
        double west, east;     // half the width of the doors
    } cases[] = {{30, 30}, {30, 90}, {90, 30}};
    for (const auto& c : cases)
    {
        SCOPED_TRACE(testing::Message() << c.west << " and " << c.east);
        std::vector<PathPlane> planes(2);
        for (const int i : {0, 1})
        {
            const double half = i ? c.east : c.west, far = i ? 500 : -500;
            planes[i].AddWall({0, 200}, {0, half});
            planes[i].AddDoor({0, half}, {0, -half}, 1, static_cast<uint16_t>(1 - i));
            planes[i].AddWall({0, -half}, {0, -200});
            planes[i].AddWall({0, -200}, {far, -200});
            planes[i].AddWall({far, -200}, {far, 200});
            planes[i].AddWall({far, 200}, {0, 200});
            planes[i].AddPoint(far / 2, 0);
        }
        constexpr uint16_t props[] = {0, 0};
        Ground ground(planes, props);
        for (const float y : {0.0f, 25.0f, -25.0f, 35.0f, -35.0f, 100.0f})
        {
            const bool isOpen = std::abs(y) < 30;
            const PathPos east = ground.Go({-100, y, 0}, {1, 0}, 200, PathTraceMode::STOP).back();
            EXPECT_NEAR(east.x, isOpen ? 100 : 0, 0.1) << y;
            EXPECT_EQ(east.plane, isOpen ? 1u : 0u) << y;
            const PathPos west = ground.Go({100, y, 1}, {-1, 0}, 200, PathTraceMode::STOP).back();
            EXPECT_NEAR(west.x, isOpen ? -100 : 0, 0.1) << y;
            EXPECT_EQ(west.plane, isOpen ? 0u : 1u) << y;
        }
    }
}

TEST(PathBuild, WallsMayNearlyMeetOnADoor)
{
    struct Wall
    {
        double onDoor, beyond;     // the heights of its ends
    };
    const std::vector<Wall> cases[] = {{{50.008, 40}, {50.001, 60}, {50.007, 80}},
                                       {{50.001, 40}, {50.008, 20}, {50.005, 20}, {50.002, 40}}};
    for (const std::vector<Wall>& walls : cases)
    {
        SCOPED_TRACE(walls.size());
        PathPlane room;
        room.AddRectangle(0, 0, 200, 100);
        room.AddWall({100, 0}, {100, 20});
        room.AddDoor({100, 20}, {100, 80}, 1, 0);
        room.AddWall({100, 80}, {100, 100});
        for (const Wall& wall : walls)
            room.AddWall({100, wall.onDoor}, {150, wall.beyond});
        room.AddPoint(10, 10);
        room.AddPoint(190, 10);
        Ground ground(room);
        ASSERT_TRUE(ground.paths);
        for (const float y : {30.0f, 70.0f})
            EXPECT_NEAR(ground.Go({50, y}, {1, 0}, 60, PathTraceMode::STOP).back().x, 110, 0.1) << y;
    }
}

// Some orders of the walls then leave a gap, through which the ground reaches behind the door.
TEST(PathBuild, WallsMayEndALittleBehindADoor)
{
    std::vector<PathPlane> planes(2);
    for (const uint16_t i : {0, 1})
    {
        PathPlane& room = planes[i];
        const double far = 200.0 * i;
        room.AddWall({100, 0}, {100, 20});
        room.AddDoor({100, 20}, {100, 80}, 1, 1 - i);
        room.AddWall({100, 80}, {100, 100});
        room.AddWall({100, 100}, {far, 100});
        room.AddWall({far, 100}, {far, 0});
        room.AddWall({far, 0}, {100, 0});
        room.AddPoint(i ? 190 : 10, 10);
    }
    planes[0].AddWall({100.01f, 50.01f}, {50, 70});
    planes[0].AddWall({100.02f, 50}, {50, 30});
    constexpr uint16_t props[] = {0, 0};
    Ground ground(planes, props);
    ASSERT_TRUE(ground.paths);
    for (const float y : {25.0f, 75.0f})
        EXPECT_EQ(ground.Go({90, y, 0}, {1, 0}, 20, PathTraceMode::STOP).back().plane, 1u) << y;
}

// Clients and servers compare checksums of what they have built: no compiler, no setting and no machine may matter. Whoever
// changes these numbers sends every map out anew.
TEST(PathBuild, MakesTheSameBytesEverywhere)
{
    const struct
    {
        WallKind kind;
        size_t count;
        uint32_t crc;
    } cases[] = {
        {WallKind::RECTANGLES, 100, 3674171075}, {WallKind::LATTICE, 60, 3417381105}, {WallKind::LINES, 60, 634590544}};
    for (const auto& c : cases)
    {
        PathPlane plane;
        plane.walls = RandomWalls(c.kind, c.count, 7);
        plane.AddPoint(-998, -998);
        plane.AddPoint(998, 998);
        const std::vector<uint8_t> bytes = WritePaths(std::span(&plane, 1));
        EXPECT_EQ(CrcCompute(0, bytes.data(), bytes.size()), c.crc);
    }
}
