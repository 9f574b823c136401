#include "Graphics/Core/GrBound.h"

#include "Base/rtl/Math.h"

#include <cmath>
#include <cstring>
#include <limits>

namespace
{
constexpr float RADIUS_SLACK = 1;     // the radius comes from an estimate

// Depths run from here to 1, like those of the projection.
constexpr float NEAREST_DEPTH = 1.0f / 1024;

float Root(float squared)
{
    return squared > 0 ? MathFastSqrt(squared) : 0;
}

bool HoldsTogether(const GrBound& bound)
{
    const Vec3& h = bound.halfExtents;
    const float radius = bound.radius + RADIUS_SLACK;
    return !(radius < h.x && radius < h.y && radius < h.z);
}

float Distance(const GrPlane& plane, const Vec3& p)
{
    return plane.a * p.x + plane.b * p.y + plane.c * p.z + plane.d;
}

// Whether the corner of the box that lies furthest inwards is still outside.
bool BoxIsOutside(const GrPlane& plane, const GrBound& bound)
{
    const Vec3& h = bound.halfExtents;
    return Distance(plane, bound.centre) > std::abs(plane.a) * h.x + std::abs(plane.b) * h.y + std::abs(plane.c) * h.z;
}

// Tests one of two planes that face each other, and the other only when the sphere lies clear of the first. False when
// the sphere is outside.
bool MeetsPair(const GrPlane* planes, size_t first, const GrBound& bound, float least, uint32_t& crossed)
{
    const float distance = Distance(planes[first], bound.centre);
    if (distance > bound.radius)
        return false;
    if (distance >= -bound.radius)
    {
        crossed |= uint32_t(distance > least) << first;
        return true;
    }
    const size_t second = first + 2;
    const float opposite = Distance(planes[second], bound.centre);
    crossed |= uint32_t(opposite > least) << second;
    return !(opposite > bound.radius);
}

bool IsHidden(const GrBound& bound, std::span<const GrPlane> occluders)
{
    for (size_t at = 0; at + GR_OCCLUDER_PLANES <= occluders.size(); at += GR_OCCLUDER_PLANES)
    {
        const auto planes = occluders.subspan(at, GR_OCCLUDER_PLANES);
        if (std::all_of(planes.begin(), planes.end(),
                        [&](const GrPlane& plane) { return Distance(plane, bound.centre) <= -bound.radius; }))
            return true;
    }
    return false;
}
}

GrBound GrBoundFromBox(const Vec3& min, const Vec3& max)
{
    GrBound bound;
    bound.centre = (min + max) * 0.5f;
    bound.halfExtents = (max - min) * 0.5f;
    bound.radius = Root(Vec3LengthSquared(bound.halfExtents));
    ED_CHECK(HoldsTogether(bound));
    return bound;
}

GrBound GrBoundFromPoints(size_t count, const void* points, size_t stride)
{
    if (count == 0)
        return {};
    const auto point = [&](size_t i)
    {
        Vec3 p;
        std::memcpy(&p, static_cast<const uint8_t*>(points) + i * stride, sizeof p);
        return p;
    };

    Vec3 min = point(0), max = min;
    for (size_t i = 1; i < count; ++i)
    {
        const Vec3 p = point(i);
        min = {std::min(min.x, p.x), std::min(min.y, p.y), std::min(min.z, p.z)};
        max = {std::max(max.x, p.x), std::max(max.y, p.y), std::max(max.z, p.z)};
    }

    GrBound bound;
    bound.centre = (min + max) * 0.5f;
    bound.halfExtents = (max - min) * 0.5f;
    float squared = 0;
    for (size_t i = 0; i < count; ++i)
        squared = std::max(squared, Vec3LengthSquared(point(i) - bound.centre));
    bound.radius = Root(squared);
    ED_CHECK(HoldsTogether(bound));
    return bound;
}

GrBound GrBoundFromSpheres(std::span<const GrSphere> spheres)
{
    if (!ED_CHECK(!spheres.empty()))
        return {};
    constexpr float INF = std::numeric_limits<float>::infinity();
    Vec3 min = {INF, INF, INF}, max = {-INF, -INF, -INF};
    for (const GrSphere& sphere : spheres)
    {
        const Vec3& c = sphere.centre;
        const float r = sphere.radius;
        min = {std::min(min.x, c.x - r), std::min(min.y, c.y - r), std::min(min.z, c.z - r)};
        max = {std::max(max.x, c.x + r), std::max(max.y, c.y + r), std::max(max.z, c.z + r)};
    }
    GrBound bound;
    bound.centre = (min + max) * 0.5f;
    bound.halfExtents = (max - min) * 0.5f;
    bound.radius = Root(Vec3LengthSquared(bound.halfExtents));
    return HoldsTogether(bound) ? bound : GrBound();
}

bool GrBoundBoxOverlap(const GrBound& bound, const Vec3& min, const Vec3& max)
{
    const Vec3 low = bound.centre - bound.halfExtents, high = bound.centre + bound.halfExtents;
    return low.x < max.x && high.x > min.x && low.y < max.y && high.y > min.y && low.z < max.z && high.z > min.z;
}

float GrBoundRaySphere(const GrSphere& sphere, const Vec3& origin, const Vec3& direction)
{
    const float along = std::max(0.0f, Vec3Dot(sphere.centre - origin, direction));
    const float beside = Vec3LengthSquared(sphere.centre - (origin + direction * along));
    const float squared = sphere.radius * sphere.radius;
    if (beside > squared)
        return std::numeric_limits<float>::infinity();
    return std::max(0.0f, along - Root(squared - beside));
}

bool GrBoundConeSphere(const GrSphere& sphere, const Vec3& origin, const Vec3& direction, float spread)
{
    const float along = std::max(0.0f, Vec3Dot(sphere.centre - origin, direction));
    const float beside = Root(Vec3LengthSquared(sphere.centre - (origin + direction * along)));
    return along * spread + sphere.radius >= beside;
}

GrBoundVisibility GrBoundCull(const GrBound& bound, const GrCullData& view)
{
    constexpr size_t LEFT = 0, BOTTOM = 1, FAR = 4;
    const GrPlane* planes = view.planes.data();
    const float radius = bound.radius;
    const Vec3& h = bound.halfExtents;
    const float least = std::min({h.x, h.y, h.z});
    if (!ED_CHECK(!(least > radius + RADIUS_SLACK)))
        return {};

    const float beyond = Distance(planes[FAR], bound.centre);
    if (beyond > radius || -view.depthExtent - radius > beyond)
        return {};
    uint32_t crossed = uint32_t(beyond > least) << FAR;
    if (!MeetsPair(planes, LEFT, bound, least, crossed) || !MeetsPair(planes, BOTTOM, bound, least, crossed))
        return {};

    for (uint32_t left = crossed; left; left &= left - 1)
        if (BoxIsOutside(planes[std::countr_zero(left)], bound))
            return {};
    if (IsHidden(bound, view.occluders))
        return {};

    const float depth = (beyond + view.depthExtent - radius) * (1 - NEAREST_DEPTH) / view.depthExtent + NEAREST_DEPTH;
    return {true, crossed, depth};
}
