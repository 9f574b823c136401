#include "Ground.h"

#include <numbers>

namespace
{
// A river runs between two banks, and a bridge, a plane of its own, leads over it. All of it is turned.
class River
{
public:
    explicit River(double degrees) : m_angle(degrees * std::numbers::pi / 180), ground(Make()) {}

    PathPos At(double x, double y, uint32_t plane = 0) const
    {
        const PathVertex place = Turn(x, y);
        return {static_cast<float>(place.x), static_cast<float>(place.y), plane};
    }

private:
    PathVertex Turn(double x, double y) const
    {
        const double sine = std::sin(m_angle), cosine = std::cos(m_angle);
        // Places in files are floats.
        return {static_cast<float>(x * cosine - y * sine), static_cast<float>(x * sine + y * cosine)};
    }

    Ground Make() const
    {
        std::vector<PathPlane> planes(2);
        const auto wall = [&](size_t plane, double x0, double y0, double x1, double y1)
        { planes[plane].AddWall(Turn(x0, y0), Turn(x1, y1)); };
        for (const double bank : {-1.0, 1.0})
        {
            const double x = 50 * bank;
            const auto id = static_cast<uint16_t>(2 + bank);
            wall(0, x, -500, x, -30);
            wall(0, x, 30, x, 500);
            wall(0, x, -500, 1000 * bank, -500);
            wall(0, x, 500, 1000 * bank, 500);
            wall(0, 1000 * bank, -500, 1000 * bank, 500);
            planes[0].AddDoor(Turn(x, -30), Turn(x, 30), id, 1);
            planes[1].AddDoor(Turn(x, -30), Turn(x, 30), id, 0);
            wall(1, -50, 30 * bank, 50, 30 * bank);
            const PathVertex point = Turn(500 * bank, 0);
            planes[0].AddPoint(point.x, point.y);
        }
        planes[1].AddPoint(0, 0);
        constexpr uint16_t props[] = {0, 7};
        return Ground(planes, props);
    }

    double m_angle;

public:
    Ground ground;
};

void ExpectWay(std::span<const PathPos> way, std::initializer_list<PathPos> expected, const std::string& what)
{
    EXPECT_EQ(way.size(), expected.size()) << what;
    for (size_t i = 0; i < std::min(way.size(), expected.size()); ++i)
    {
        const PathPos& point = expected.begin()[i];
        EXPECT_LT(Vec2LengthSquared(way[i].Point() - point.Point()), 2)
            << what << ": " << way[i].x << ' ' << way[i].y << " for " << point.x << ' ' << point.y;
        EXPECT_EQ(way[i].plane, point.plane) << what;
    }
}
}

TEST(PathPlanes, ABridgeLeadsAcross)
{
    for (const double degrees : {0.0, 30.0, 90.0, 135.0, 180.0, 300.0})
    {
        SCOPED_TRACE(degrees);
        River river(degrees);
        const PathPos west = river.At(-500, 10), east = river.At(500, 10);
        const std::initializer_list<PathPos> across = {river.At(-50, 10, 1), river.At(50, 10), east};
        const auto findAcross = [&]
        {
            const std::vector<PathPos> way = river.ground.Find(west, east);
            ASSERT_GE(way.size(), 3u);
            EXPECT_EQ(way.front().plane, 1u);
            EXPECT_EQ(way.back().plane, 0u);
            EXPECT_EQ(way.back().Point(), east.Point());
            EXPECT_LT(LengthOf(west.Point(), way), 1030);
        };
        findAcross();
        const Vec2 direction = east.Point() - west.Point();
        ExpectWay(river.ground.Go(west, direction, 1000, PathTraceMode::STOP), across, "straight on");

        // Along the railing, and on behind it.
        const std::vector<PathPos> slide =
            river.ground.Go(river.At(0, 0, 1), river.At(0.9, 0.43589).Point(), 300, PathTraceMode::SLIDE);
        ASSERT_FALSE(slide.empty());
        EXPECT_EQ(slide.back().plane, 0u);
        EXPECT_GT(Vec2Dot(slide.back().Point(), direction / 1000), 200);

        // The deck can be closed, as a gate is.
        const PathPart deck = {7, 0};
        EXPECT_EQ(PathFindPropMap(*river.ground.paths, deck), 1u);
        EXPECT_EQ(PathGetProp(*river.ground.paths, 1), deck);
        PathEnableMap(*river.ground.paths, 1, false);
        ExpectWay(river.ground.Find(west, east), {river.At(-50, 10)}, "while it is closed");
        ExpectWay(river.ground.Go(west, direction, 1000, PathTraceMode::STOP), {river.At(-50, 10)}, "closed, straight");
        PathEnableMap(*river.ground.paths, 1, true);
        findAcross();
    }
}

TEST(PathPlanes, SomeDoorsLeadOneWay)
{
    // A fence runs north through a room, and has a door.
    for (const uint8_t sides : {1, 2, 3})
    {
        PathPlane room;
        room.AddRectangle(0, 0, 1000, 1000);
        room.AddWall({500, 0}, {500, 400});
        room.AddDoor({500, 400}, {500, 600}, 1, 0, sides);
        room.AddWall({500, 600}, {500, 1000});
        room.AddPoint(100, 100);
        room.AddPoint(900, 100);
        Ground ground(room);
        EXPECT_EQ(ground.Find({200, 100}, {800, 100}).back().x > 600, (sides & PATH_PORTAL_SIDE_A) != 0);
        EXPECT_EQ(ground.Find({800, 100}, {200, 100}).back().x < 400, (sides & PATH_PORTAL_SIDE_B) != 0);
        // Whoever is led by keys passes in both directions.
        EXPECT_NEAR(ground.Go({200, 500}, {1, 0}, 600, PathTraceMode::STOP).back().x, 800, 1);
        EXPECT_NEAR(ground.Go({800, 500}, {-1, 0}, 600, PathTraceMode::STOP).back().x, 200, 1);
    }
}
