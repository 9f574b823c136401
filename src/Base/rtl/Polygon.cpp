#include "Base/rtl/Polygon.h"

#include "Base/Error/Check.h"

namespace
{
// What one edge adds to the winding number.
int EdgeWinding(const Vec2& point, const Vec2& a, const Vec2& b)
{
    const bool isUpward = a.y <= point.y && point.y < b.y;
    const bool isDownward = b.y <= point.y && point.y < a.y;
    if (!isUpward && !isDownward)
        return 0;
    const float side = (point.y - a.y) * (b.x - a.x) - (b.y - a.y) * (point.x - a.x);
    if (isUpward)
        return side >= 1 ? 1 : 0;
    return side <= -1 ? -1 : 0;
}
}

int PolygonWinding(const Vec2& point, std::span<const Vec2> outline)
{
    int winding = 0;
    for (size_t i = 1; i < outline.size(); ++i)
        winding += EdgeWinding(point, outline[i - 1], outline[i]);
    return winding;
}

bool PolygonContainsPoint(const Vec2& point, std::span<const Vec2> vertices)
{
    if (!ED_CHECK(!vertices.empty()))
        return false;
    return PolygonWinding(point, vertices) + EdgeWinding(point, vertices.back(), vertices.front()) != 0;
}

PolygonCircle PolygonCentre(std::span<const Vec2> vertices)
{
    if (!ED_CHECK(!vertices.empty()))
        return {};
    PolygonCircle circle;
    for (const Vec2& vertex : vertices)
        circle.centre += vertex;
    circle.centre /= static_cast<float>(vertices.size());
    for (const Vec2& vertex : vertices)
        circle.radiusSquared = std::max(circle.radiusSquared, Vec2LengthSquared(vertex - circle.centre));
    return circle;
}
