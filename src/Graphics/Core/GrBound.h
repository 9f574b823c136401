// Bounds: the sphere and the box around a shape, and the tests that use them.
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Graphics/Core/GrMath.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <span>

struct GrSphere
{
    Vec3 centre;
    float radius = 0;

    // Grows around the other one, and keeps its centre.
    void Add(const GrSphere& other)
    {
        radius = std::max(radius, std::sqrt(Vec3LengthSquared(other.centre - centre)) + other.radius);
    }
};

// Grows around what it is given. Before that, its corners lie at infinity, the wrong way round.
struct GrBox
{
    static constexpr float NOWHERE = std::numeric_limits<float>::infinity();
    Vec3 min = {NOWHERE, NOWHERE, NOWHERE};
    Vec3 max = -min;

    void Add(const Vec3& p) { Add(GrBox{p, p}); }
    void Add(const GrBox& box)
    {
        min = {std::min(min.x, box.min.x), std::min(min.y, box.min.y), std::min(min.z, box.min.z)};
        max = {std::max(max.x, box.max.x), std::max(max.y, box.max.y), std::max(max.z, box.max.z)};
    }
    Vec3 Centre() const { return (min + max) * 0.5f; }
    Vec3 HalfExtents() const { return (max - min) * 0.5f; }
};

// Sphere and box hold the same contents. All zero is the empty bound.
struct GrBound
{
    Vec3 centre;
    float radius = 0;
    Vec3 halfExtents;

    bool operator==(const GrBound&) const = default;
    GrSphere Sphere() const { return {centre, radius}; }
    bool IsEmpty() const { return *this == GrBound(); }
};
static_assert(sizeof(GrBound) == 28);

GrBound GrBoundFromBox(const Vec3& min, const Vec3& max);

// The positions stand that many bytes apart.
GrBound GrBoundFromPoints(size_t count, const void* points, size_t stride);
GrBound GrBoundFromSpheres(std::span<const GrSphere> spheres);

// False when the boxes only touch.
bool GrBoundBoxOverlap(const GrBound& bound, const Vec3& min, const Vec3& max);

// How far along the unit direction a ray enters the sphere: 0 from inside, infinite when it misses.
float GrBoundRaySphere(const GrSphere& sphere, const Vec3& origin, const Vec3& direction);

// Whether a cone that widens by `spread` for each unit of length touches the sphere.
bool GrBoundConeSphere(const GrSphere& sphere, const Vec3& origin, const Vec3& direction, float spread);

constexpr size_t GR_VIEW_PLANES = 5;         // left, bottom, right, top, far; there is no near plane
constexpr size_t GR_OCCLUDER_PLANES = 5;     // an occluder hides what lies inside all of its planes

// The planes at the sides of a view, number by number, so that a bound meets all four at once.
struct alignas(16) GrSidePlanes
{
    float a[4], b[4], c[4], d[4];
};

// What culling needs of a view.
struct GrCullData
{
    uint32_t view;     // GR_ID_VIEW
    const GrSidePlanes& sides;
    GrPlane far;
    float depthExtent;
    std::span<const GrPlane> occluders;     // GR_OCCLUDER_PLANES each
};

// The depth of the bound's nearest point, from 1/1024 at the near end of the view to 1 at the far one, or GR_CULLED when
// none of it can be seen. Bit n of `crossed` tells that plane n may cut the bound.
constexpr float GR_CULLED = std::numeric_limits<float>::infinity();
float GrBoundCull(const GrBound& bound, const GrCullData& view, uint32_t* crossed = nullptr);
