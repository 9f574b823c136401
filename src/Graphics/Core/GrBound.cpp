#include "Graphics/Core/GrBound.h"

#include "Base/rtl/Math.h"

#include <cmath>
#include <cstring>
#include <limits>

namespace
{
constexpr float RADIUS_SLACK = 1;     // the radius comes from an estimate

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

// Four numbers at once, and what comparing them gives.
using Float4 = float __attribute__((vector_size(16)));
using Mask4 = int32_t __attribute__((vector_size(16)));

Float4 Load(const float (&numbers)[4])
{
    Float4 loaded;
    std::memcpy(&loaded, numbers, sizeof loaded);
    return loaded;
}

Float4 Abs(Float4 v)
{
    return v < 0 ? -v : v;
}

bool Any(Mask4 mask)
{
    using Half2 = int64_t __attribute__((vector_size(16)));
    const auto halves = reinterpret_cast<Half2>(mask);
    return halves[0] | halves[1];
}

// Whether a box lies outside a plane of the view, whose distances from its centre are given: it reaches towards each
// plane as far as its corner that lies furthest inwards. Few bounds come this far, so the others don't carry its load.
[[gnu::noinline]] bool IsBoxOutside(const Vec3& halfExtents, const GrCullData& view, float beyond, Float4 outwards)
{
    const Vec3& h = halfExtents;
    const GrPlane& far = view.far;
    const GrSidePlanes& sides = view.sides;
    return beyond > std::abs(far.a) * h.x + std::abs(far.b) * h.y + std::abs(far.c) * h.z ||
           Any(outwards > Abs(Load(sides.a)) * h.x + Abs(Load(sides.b)) * h.y + Abs(Load(sides.c)) * h.z);
}

bool IsHidden(const GrBound& bound, std::span<const GrPlane> occluders)
{
    for (size_t at = 0; at + GR_OCCLUDER_PLANES <= occluders.size(); at += GR_OCCLUDER_PLANES)
    {
        const auto planes = occluders.subspan(at, GR_OCCLUDER_PLANES);
        if (std::all_of(planes.begin(), planes.end(),
                        [&](const GrPlane& plane) { return GrPlaneDistance(plane, bound.centre) <= -bound.radius; }))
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

    GrBox box;
    for (size_t i = 0; i < count; ++i)
        box.Add(point(i));

    GrBound bound = {box.Centre(), 0, box.HalfExtents()};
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
    GrBox box;
    for (const auto& [centre, radius] : spheres)
    {
        const Vec3 reach = {radius, radius, radius};
        box.Add(GrBox{centre - reach, centre + reach});
    }
    GrBound bound = {box.Centre(), 0, box.HalfExtents()};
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

float GrBoundCull(const GrBound& bound, const GrCullData& view, uint32_t* crossedPlanes)
{
    constexpr size_t FAR = 4;
    const float radius = bound.radius;
    const Vec3 &c = bound.centre, &h = bound.halfExtents;
    const float least = std::min({h.x, h.y, h.z});
    if (!ED_CHECK(!(least > radius + RADIUS_SLACK)))
        return GR_CULLED;

    const float beyond = GrPlaneDistance(view.far, c);
    if (-view.depthExtent - radius > beyond)
        return GR_CULLED;
    const GrSidePlanes& sides = view.sides;
    const Float4 outwards = Load(sides.a) * c.x + Load(sides.b) * c.y + Load(sides.c) * c.z + Load(sides.d);

    // Most spheres that can be seen lie inside all planes, so that there is nothing more to ask.
    const bool isInside = !(beyond > -radius || Any(outwards > -radius));
    if (!isInside && (beyond > radius || Any(outwards > radius) || IsBoxOutside(h, view, beyond, outwards)))
        return GR_CULLED;
    if (IsHidden(bound, view.occluders))
        return GR_CULLED;

    if (crossedPlanes)
    {
        *crossedPlanes = uint32_t(beyond > least) << FAR;
        for (uint32_t side = 0; side < FAR; ++side)
            *crossedPlanes |= uint32_t(outwards[side] > least) << side;
    }
    return (beyond + view.depthExtent - radius) * (1 - GR_NEAR_PART) / view.depthExtent + GR_NEAR_PART;
}
