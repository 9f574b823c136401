// Outlines of points on the ground, and what lies in them.
#pragma once

#include "Base/rtl/RtlMath.h"

#include <span>

// How often the outline runs around the point, counter-clockwise. Its last vertex is the first again.
// A point so close to an edge that it spans less than one unit of area with it counts as outside of that edge.
int PolygonWinding(const Vec2& point, std::span<const Vec2> outline);

// The same for vertices without the first one at the end.
bool PolygonContainsPoint(const Vec2& point, std::span<const Vec2> vertices);

// With its left and lower edge, without the others: so a point lies in one of several that touch.
constexpr bool RectContainsPoint(const Rect& rect, const Vec2& point)
{
    return point.x >= rect.x0 && point.x < rect.x1 && point.y >= rect.y0 && point.y < rect.y1;
}

// The mean of the vertices, and the squared distance to the furthest of them.
struct PolygonCircle
{
    Vec2 centre;
    float radiusSquared = 0;
};
PolygonCircle PolygonCentre(std::span<const Vec2> vertices);
