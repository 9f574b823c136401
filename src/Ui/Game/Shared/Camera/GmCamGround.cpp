#include "Ui/Game/Shared/Camera/GmCamGround.h"

#include "Base/rtl/Math.h"
#include "Engine/Map/Map.h"

#include <cmath>
#include <limits>

namespace
{
constexpr float INFINITE = std::numeric_limits<float>::infinity();
constexpr float MARGIN = 40;      // that is left above the ground under the eye
constexpr float NEAREST = 25;     // bends that are nearer don't count

// A bend of the ground, seen from the target.
struct Bend
{
    float away, z;
};

// Where the ground from one bend to the next leaves the ball around the target on which the eye moves: the slope there. Cliffs
// may be so steep that floats would lose it.
float SlopeAtBorder(const Bend& from, const Bend& to, float slope, float distance)
{
    if (!ED_CHECK(to.away > from.away))
        return slope;
    const double m = (double{to.z} - from.z) / (double{to.away} - from.away), c = to.z - m * to.away;
    const double crossing = m == slope ? to.away : c / (slope - m), squared = double{distance} * distance;
    if (crossing * crossing * (1 + double{slope} * slope) >= squared)
        return slope;
    const double a = m * m + 1;
    const double away = (std::sqrt(std::max(a * squared - c * c, 0.0)) - m * c) / a;
    return static_cast<float>((m * away + c) / away);
}
}

float GmCamClearSlope(std::span<const Vec3> points, const Vec3& target, float slope, float distance)
{
    const auto seen = [&](size_t i) -> Bend
    {
        const float away = std::hypot(points[i].x - target.x, points[i].y - target.y);
        return {away, points[i].z - MARGIN * away / distance - target.z};
    };
    for (size_t i = 1; i < points.size(); ++i)
    {
        const Bend bend = seen(i);
        const float z = std::min(slope * bend.away, bend.z);
        if (bend.away * bend.away + z * z < distance * distance)
        {
            if (bend.away >= NEAREST)
                slope = std::min(slope, bend.z / bend.away);
            continue;
        }
        const Bend before = seen(i - 1);
        while (seen(i).away == before.away)
            if (++i == points.size())
                return slope;
        const Bend beyond = seen(i);
        return beyond.z < slope * beyond.away ? SlopeAtBorder(before, beyond, slope, distance) : slope;
    }
    return slope;
}

float GmCamClearPitch(const Vec3& target, const Vec2& direction, float pitch, float distance, std::vector<Vec3>& points)
{
    if (distance <= 0 || direction == Vec2())
        return pitch;
    points.clear();
    const Vec2 from = {target.x, target.y};
    if (!MapQueryTerrainLine(from, from - direction * distance, points))
        return pitch;
    const float wanted = -std::tan(pitch);
    const float slope = GmCamClearSlope(points, target, wanted, distance);
    return slope == wanted ? pitch : -std::atan(slope);
}

float GmCamRestOnTriangle(const Vec2& centre, float radius, const Vec3& a, const Vec3& b, const Vec3& c)
{
    Vec3 up = Vec3Cross(c - b, a - b);
    if (up.z > 0)
        up = -up;
    if (!Vec3NormalizeInPlace(up) || up.z == 0)
        return INFINITE;
    // Where the ball would touch the plane, and then the nearest place of the triangle.
    const Vec3 middle = {centre.x, centre.y, a.z + (radius - up.x * (centre.x - a.x) - up.y * (centre.y - a.y)) / up.z};
    const Vec3 touch = middle - up * radius;
    const auto side = [&](const Vec3& from, const Vec3& to) {
        return Vec2Cross({to.x - from.x, to.y - from.y}, {touch.x - from.x, touch.y - from.y});
    };
    const float sides[] = {side(a, b), side(b, c), side(c, a)};
    if (std::ranges::min(sides) >= 0 || std::ranges::max(sides) <= 0)
        return middle.z;

    Vec3 nearest;
    float least = INFINITE;
    for (const auto& [from, to] : {std::pair(a, b), std::pair(b, c), std::pair(c, a)})
        if (const Vec3 point = MathClosestPointOnSegment(touch, from, to); Vec3LengthSquared(point - touch) < least)
        {
            nearest = point;
            least = Vec3LengthSquared(point - touch);
        }
    const float room = radius * radius - Vec2LengthSquared({nearest.x - centre.x, nearest.y - centre.y});
    return room >= 0 ? nearest.z - std::sqrt(room) : INFINITE;
}

Vec3 GmCamPushAboveTerrain(const Vec3& centre, float radius)
{
    const Rect map = MapGetRect();
    if (centre.x < map.x0 || centre.y < map.y0 || centre.x >= map.x1 || centre.y >= map.y1)
        return centre;
    const Vec2 cell = MapGetCellSize(MapCellLevel::CELL);
    const auto first = [&](float place, float size) { return MathFloorToInt(std::max(0.0f, place - radius) / size); };
    const auto end = [&](float place, float size) { return MathCeilToInt((place + radius) / size) + 1; };
    const int32_t column = first(centre.x - map.x0, cell.x), row = first(map.y1 - centre.y, cell.y);
    const MsGridView<float> heights =
        MapGetHeights({column, row, end(centre.x - map.x0, cell.x), end(map.y1 - centre.y, cell.y)});

    const auto corner = [&](uint32_t x, uint32_t y) -> Vec3
    {
        return {map.x0 + cell.x * static_cast<float>(column + static_cast<int32_t>(x)),
                map.y1 - cell.y * static_cast<float>(row + static_cast<int32_t>(y)), heights.At(x, y)};
    };
    float z = centre.z;
    for (uint32_t y = 0; y + 1 < heights.Rows(); ++y)
        for (uint32_t x = 0; x + 1 < heights.Columns(); ++x)
        {
            const Vec3 a = corner(x, y), b = corner(x + 1, y), c = corner(x, y + 1), d = corner(x + 1, y + 1);
            for (const auto& [first, second, third] : {std::tuple(a, b, c), std::tuple(c, b, d)})
                z = std::min(z, GmCamRestOnTriangle({centre.x, centre.y}, radius, first, second, third));
        }
    return {centre.x, centre.y, z};
}
