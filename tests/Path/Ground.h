// Ground to walk on, made of a few walls.
#pragma once

#include "../../tools/Support/PathWriter.h"
#include "Engine/Path/PathInt.h"

#include <gtest/gtest.h>

#include <sstream>

class Ground
{
public:
    // The file has the prop of each plane when there are several; the first one counts for nothing.
    explicit Ground(std::vector<PathPlane> planes, std::span<const uint16_t> props = {})
        : bytes(WritePaths(planes, props)), walls(planes.at(0).walls)
    {
        MsProgress progress;
        paths = PathImport({}, bytes, progress);
        EXPECT_TRUE(paths);
    }
    explicit Ground(const PathPlane& plane) : Ground(std::vector{plane}) {}

    std::vector<PathPos> Find(const PathPos& from, const PathPos& to, float range = 1e6f)
    {
        return Answer([&](std::span<PathPos> room) { return PathQueryPath(*paths, from, to, range, room); });
    }
    std::vector<PathPos> Go(const PathPos& from, Vec2 direction, float distance, PathTraceMode mode)
    {
        direction = direction / std::sqrt(Vec2LengthSquared(direction));
        return Answer([&](std::span<PathPos> room)
                      { return PathTraceDirection(*paths, from, direction, distance, mode, room); });
    }

    std::vector<uint8_t> bytes;
    std::vector<PathBuildSegment> walls;     // of the first plane
    OwnedPaths paths;

private:
    template <typename Ask>
    static std::vector<PathPos> Answer(Ask&& ask)
    {
        PathPos points[500];
        const size_t count = ask(std::span(points));
        return {points, points + count};
    }
};

inline float LengthOf(Vec2 from, std::span<const PathPos> points)
{
    float length = 0;
    for (const PathPos& point : points)
    {
        length += std::sqrt(Vec2LengthSquared(point.Point() - from));
        from = point.Point();
    }
    return length;
}

// Whether a way leads through a wall. It may run along one, and turn at its ends.
inline bool Crosses(const Vec2& from, std::span<const PathPos> points, const PathBuildSegment& wall)
{
    constexpr double touch = 0.15;
    const double length = std::hypot(wall.along.x, wall.along.y), end = 0.5 + 0.0015 * length;
    struct At
    {
        double side, place;     // distances: from the wall, and along it from its upper end
    };
    const auto at = [&](const Vec2& point)
    {
        const double x = point.x - wall.upper.x, y = point.y - wall.upper.y;
        return At{(x * wall.along.y - y * wall.along.x) / length, (x * wall.along.x + y * wall.along.y) / length};
    };
    const auto isBeside = [&](double place) { return place > end && place < length - end; };

    At before = at(from);
    double side = before.side;     // on which one was before the wall was touched; 0 when that doesn't matter
    for (const PathPos& point : points)
    {
        const At now = at(point.Point());
        const bool isOn = std::abs(now.side) <= touch;
        if (side * now.side < 0 && !isOn)
        {
            const bool wasOn = std::abs(before.side) <= touch;
            const double share = wasOn ? 0 : before.side / (before.side - now.side);
            if (isBeside(before.place + share * (now.place - before.place)))
                return true;
        }
        // Whoever stands at an end of it, or beyond, may go to either side.
        side = !isOn ? now.side : isBeside(now.place) ? side : 0;
        before = now;
    }
    return false;
}
// The first wall of them; empty for none.
inline std::string CrossedWall(const Vec2& from, std::span<const PathPos> points,
                               std::span<const PathBuildSegment> walls)
{
    std::ostringstream out;
    for (const PathBuildSegment& wall : walls)
        if (Crosses(from, points, wall))
        {
            out << wall.upper.x << ' ' << wall.upper.y << ' ' << wall.lower.x << ' ' << wall.lower.y;
            break;
        }
    return out.str();
}
