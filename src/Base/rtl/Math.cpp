#include "Base/rtl/Math.h"

#include <cmath>

#include "Base/rtl/MathEstimate.inc"

const MathEstimates MATH_ESTIMATES = {RECIPROCALS, RSQRTS, SQRTS};

namespace
{
template <auto LengthSquared, typename Vec>
bool Normalize(Vec& v)
{
    Vec way = v;
    float squared = LengthSquared(way);
    if (!std::isnormal(squared))
    {
        // The square of what is very short has too few digits, and that of what is very long no end.
        way *= squared < 1 ? 0x1p100f : 0x1p-100f;
        squared = LengthSquared(way);
    }
    if (!std::isnormal(squared))
        return false;
    v = way / std::sqrt(squared);
    return true;
}
}

Vec3 Vec3NormalizeTo(const Vec3& v)
{
    Vec3 result = v;
    Vec3NormalizeInPlace(result);
    return result;
}

bool Vec2NormalizeInPlace(Vec2& v)
{
    return Normalize<Vec2LengthSquared>(v);
}

bool Vec3NormalizeInPlace(Vec3& v)
{
    return Normalize<Vec3LengthSquared>(v);
}

MathPlane MathPlaneFromPoints(const Vec3& p0, const Vec3& p1, const Vec3& p2)
{
    const Vec3 normal = Vec3NormalizeTo(Vec3Cross(p2 - p1, p0 - p1));
    return {normal, -Vec3Dot(normal, p0)};
}

Vec3 MathClosestPointOnSegment(const Vec3& point, const Vec3& a, const Vec3& b)
{
    const Vec3 along = b - a;
    const float place = Vec3Dot(point - a, along);
    const float squared = Vec3LengthSquared(along);
    if (place <= 0)
        return a;
    if (place >= squared)
        return b;
    return a + along * (place / squared);
}

MathSegmentDistance MathPointSegmentDistSqParam2d(const Vec2& point, const Vec2& a, const Vec2& b)
{
    const Vec2 along = b - a;
    const float squared = Vec2LengthSquared(along);
    // A segment without length is a point.
    const float place = squared > 0 ? std::clamp(Vec2Dot(point - a, along) / squared, 0.0f, 1.0f) : 0;
    return {Vec2LengthSquared(point - (a + along * place)), place};
}

float MathPointSegmentDistSq2d(const Vec2& point, const Vec2& a, const Vec2& b)
{
    return MathPointSegmentDistSqParam2d(point, a, b).squared;
}

bool MathSegmentsIntersect2d(const Vec2& p, const Vec2& dp, const Vec2& q, const Vec2& dq)
{
    const float cross = Vec2Cross(dp, dq);
    if (cross == 0)
        return false;
    // Both places are compared while they still carry the cross product: no division is needed.
    const auto isOnSegment = [cross](float place)
    { return cross > 0 ? place >= 0 && place <= cross : place <= 0 && place >= cross; };
    return isOnSegment(Vec2Cross(q - p, dq)) && isOnSegment(Vec2Cross(q - p, dp));
}

bool MathIntersectLines2d(const Vec2& p, const Vec2& dp, const Vec2& q, const Vec2& dq, float& s, float& u)
{
    const float cross = Vec2Cross(dp, dq);
    if (cross == 0)
        return false;
    s = Vec2Cross(q - p, dq) / cross;
    u = Vec2Cross(q - p, dp) / cross;
    return true;
}

bool MathIntersectLineCircle2d(const MathCircle& circle, const Vec2& p, const Vec2& d, float& t0, float& t1)
{
    const Vec2 fromCentre = p - circle.centre;
    const float a = Vec2LengthSquared(d);
    const float b = Vec2Dot(fromCentre, d);
    const float c = Vec2LengthSquared(fromCentre) - circle.radius * circle.radius;
    const float discriminant = b * b - a * c;
    if (a == 0 || discriminant < 0)
        return false;
    const float root = std::sqrt(discriminant);
    t0 = (-b - root) / a;
    t1 = (-b + root) / a;
    return true;
}

bool MathIntersectSegmentCircle2d(const MathCircle& circle, const Vec2& p, const Vec2& d, float& t0, float& t1)
{
    // A segment without length is a point, in the circle or not.
    if (d == Vec2())
    {
        t0 = t1 = 0;
        return Vec2LengthSquared(p - circle.centre) <= circle.radius * circle.radius;
    }
    return MathIntersectLineCircle2d(circle, p, d, t0, t1) && t0 <= 1 && t1 >= 0;
}

bool MathRayCircle(const Vec2& origin, const Vec2& direction, const MathCircle& circle, float& t0, float& t1)
{
    Vec2 unit = direction;
    return Vec2NormalizeInPlace(unit) && MathIntersectLineCircle2d(circle, origin, unit, t0, t1) && t1 >= 0;
}

void SmoothValueUpdate(SmoothValue& value, float seconds)
{
    if (value.smoothTime <= 0)
    {
        value.current = value.target;
        value.velocity = 0;
        return;
    }
    if (value.current == value.target && value.current + value.velocity * seconds == value.current)
        return;     // it has arrived
    const float omega = 2 / value.smoothTime;
    const float x = omega * seconds;
    const float decay = 1 / (x * (x * (x * 0.16666667f + 0.5f) + 1) + 1);
    const float change = value.current - value.target;
    const float step = (value.velocity + omega * change) * seconds;
    value.current = value.target + (change + step) * decay;
    value.velocity = (value.velocity - omega * step) * decay;
}

void TileGridIter::Seek(uint32_t x, uint32_t y)
{
    if (!ED_CHECK(!m_grid.tiles.IsEmpty()))
        return;
    if (TileAt(x, y) >= m_grid.tiles.Count())
        x = y = 0;
    m_x = x;
    m_y = y;
    const uint32_t column = x % TILE_GRID_SIZE;
    const uint32_t length = std::min(m_endX > x ? m_endX - x : 0, TILE_GRID_SIZE - column);
    m_run = {m_grid.tiles[TileAt(x, y)] + y % TILE_GRID_SIZE * TILE_GRID_SIZE + column, length};
}

void TileGridIter::Next()
{
    const uint32_t next = m_x + static_cast<uint32_t>(m_run.size());
    if (next < m_endX)
        Seek(next, m_y);
    else
        Seek(m_startX, m_y + 1);
}
