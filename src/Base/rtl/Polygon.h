// Outlines of points on the ground.
#pragma once

#include "Base/rtl/RtlMath.h"

#include <span>

// How often the outline runs around the point, counter-clockwise. Its last vertex is the first again.
// A point so close to an edge that it spans less than one unit of area with it counts as outside of that edge.
int PolygonWinding(const Vec2& point, std::span<const Vec2> outline);

// The same for vertices without the first one at the end.
bool PolygonContainsPoint(const Vec2& point, std::span<const Vec2> vertices);

// The mean of the vertices, and the squared distance to the furthest of them.
struct PolygonCircle
{
    Vec2 centre;
    float radiusSquared = 0;
};
PolygonCircle PolygonCentre(std::span<const Vec2> vertices);
