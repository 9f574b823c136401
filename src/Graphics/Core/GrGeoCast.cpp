#include "Base/rtl/Math.h"
#include "Graphics/Core/GrGeoInt.h"
#include "Graphics/Core/GrTrans.h"

#include <cmath>
#include <limits>

// All casts work in a space of their own: the shape starts at the origin and moves along z. There a triangle that looks
// at the origin has its corners clockwise, and most triangles can be told to be missed by which sides their corners lie on.

namespace
{
constexpr float INFINITE = std::numeric_limits<float>::infinity();

enum Side : uint8_t
{
    LEFT = 0x1,
    RIGHT = 0x2,
    BELOW = 0x4,
    ABOVE = 0x8,
    BEHIND = 0x10,
    BEYOND = 0x20,
    ALL_SIDES = 0x3F
};

// A disc that moves along z. It is `radius` wide at the origin and grows by `slope` for each unit; with both 0 it is a ray.
struct CastShape
{
    float radius;
    float slope;

    float RadiusAt(float z) const { return radius + slope * z; }
    bool Holds(const Vec3& p) const
    {
        const float r = RadiusAt(p.z);
        return p.z >= 0 && p.x * p.x + p.y * p.y <= r * r;
    }
};

// One geoset's vertices at a time, so that casts allocate nothing.
struct Scratch
{
    Array<Vec3> positions{ArrayStep(21)};
    Array<uint8_t> sides{ArrayStep(256)};
};
Scratch& GetScratch()
{
    static Scratch& scratch = *new Scratch;
    return scratch;
}

uint8_t Quadrant(const Vec3& p)
{
    return (p.x >= 0 ? RIGHT : LEFT) | (p.y >= 0 ? ABOVE : BELOW);
}

uint8_t SidesOf(const Vec3& p, const CastShape& shape, float limit)
{
    const uint8_t depth = (p.z < 0 ? BEHIND : 0) | (p.z > limit ? BEYOND : 0);
    const float r = shape.RadiusAt(p.z);
    if (!(r > 0) || (shape.slope > 0 && p.z <= 0))
        return depth | Quadrant(p) | (shape.slope > 0 ? BEHIND : 0);
    return static_cast<uint8_t>(depth | (p.x < -r ? LEFT : 0) | (p.x > r ? RIGHT : 0) | (p.y < -r ? BELOW : 0) |
                                (p.y > r ? ABOVE : 0));
}

float Cross2d(const Vec3& a, const Vec3& b)
{
    return a.x * b.y - a.y * b.x;
}

// Whether the triangle covers a place, seen along z.
bool Covers(const Vec3 (&p)[3], const Vec3& place)
{
    return Cross2d(p[1] - p[0], place - p[0]) <= 0 && Cross2d(p[2] - p[1], place - p[1]) <= 0 &&
           Cross2d(p[0] - p[2], place - p[2]) <= 0;
}

// The least z of the edge's points inside the shape; infinite when it has none.
float TouchEdge(const Vec3& from, const Vec3& to, const CastShape& shape)
{
    float nearest = INFINITE;
    const auto consider = [&](float z)
    {
        if (z >= 0)
            nearest = std::min(nearest, z);
    };
    if (shape.Holds(from))
        consider(from.z);
    if (shape.Holds(to))
        consider(to.z);

    // Where the edge crosses the surface: a t^2 + 2 b t + c = 0.
    const Vec3 d = to - from;
    const float r = shape.RadiusAt(from.z), grows = shape.slope * d.z;
    const float a = d.x * d.x + d.y * d.y - grows * grows;
    const float b = from.x * d.x + from.y * d.y - r * grows;
    const float c = from.x * from.x + from.y * from.y - r * r;
    const float discriminant = b * b - a * c;
    if (!(discriminant >= 0))
        return nearest;
    const float q = -(b + std::copysign(std::sqrt(discriminant), b));
    for (const float t : {q / a, c / q})
        if (t >= 0 && t <= 1 && shape.RadiusAt(from.z + d.z * t) >= 0)
            consider(from.z + d.z * t);
    return nearest;
}

// How far the shape moves until it touches the triangle, which looks at it; infinite when it never does.
float TouchTriangle(const Vec3 (&p)[3], const CastShape& shape)
{
    const float least = std::min({p[0].z, p[1].z, p[2].z}), most = std::max({p[0].z, p[1].z, p[2].z});
    const bool isRay = shape.radius == 0 && shape.slope == 0;
    if (!isRay && shape.Holds(p[0]) && shape.Holds(p[1]) && shape.Holds(p[2]))
        return least;

    // The point of the plane that is touched first lies on the rim, on the side where the plane comes nearer.
    const MathPlane plane = MathPlaneFromPoints(p[0], p[1], p[2]);
    const Vec3& n = plane.normal;
    const float tilt = std::sqrt(n.x * n.x + n.y * n.y);
    const float approach = n.z - shape.slope * tilt;
    if (approach < 0)
    {
        const float z = (shape.radius * tilt - plane.distance) / approach;
        const float r = shape.RadiusAt(z);
        const Vec3 rim = tilt > 0 ? Vec3{-n.x * r / tilt, -n.y * r / tilt, z} : Vec3{0, 0, z};
        if (Covers(p, rim))
            return std::clamp(z, least, most);     // rounding may have left the triangle
    }
    else if (isRay)
        return Covers(p, {}) ? least : INFINITE;     // seen from its edge
    if (isRay)
        return INFINITE;
    return std::min({TouchEdge(p[0], p[1], shape), TouchEdge(p[1], p[2], shape), TouchEdge(p[2], p[0], shape)});
}

GrMatrix MakeCastSpace(const Vec3& origin, const Vec3& direction)
{
    const bool isSteep = std::fabs(direction.y) > std::fabs(direction.x);
    return GrMatrixLookTowards(origin, direction, isSteep ? Vec3{1, 0, 0} : Vec3{0, 1, 0});
}

// The same matrix for all ranges when there is but one. False when nothing can be hit.
bool Transform(const CIGrGeoset& geoset, std::span<const GrMatrix> matrices, const GrMatrix& castSpace,
               const CastShape& shape, float limit)
{
    Scratch& scratch = GetScratch();
    scratch.positions.Resize(geoset.vertexCount);
    scratch.sides.Resize(geoset.vertexCount);
    Vec3* positions = scratch.positions.Data();
    uint8_t* sides = scratch.sides.Data();

    uint8_t common = ALL_SIDES;
    const uint8_t* vertex = geoset.vertices.bytes.Data();
    uint32_t done = 0;
    for (uint32_t range = 0; range < geoset.rangeCount; ++range)
    {
        const GrMatrix m = GrMatrixMultiply(castSpace, matrices[matrices.size() == 1 ? 0 : range]);
        const uint32_t end = std::min(done + geoset.rangeVertices[range], geoset.vertexCount);
        for (; done < end; ++done, vertex += geoset.vertices.stride)
        {
            Vec3 position;
            std::memcpy(&position, vertex, sizeof position);
            positions[done] = GrMatrixTransformPoint(m, position);
            sides[done] = SidesOf(positions[done], shape, limit);
            common &= sides[done];
        }
    }
    return done == geoset.vertexCount && !common;
}

// Calls visit(first index, corners) for the triangles that may be hit.
template <typename Visit>
void ForEachTriangle(const CIGrGeoset& geoset, Visit&& visit)
{
    const Vec3* positions = GetScratch().positions.Data();
    const uint8_t* sides = GetScratch().sides.Data();
    const std::span<const uint16_t> indices = geoset.indices.Span();
    for (size_t i = 0; i + 3 <= indices.size(); i += 3)
    {
        const uint16_t a = indices[i], b = indices[i + 1], c = indices[i + 2];
        if (sides[a] & sides[b] & sides[c])
            continue;
        const Vec3 corners[3] = {positions[a], positions[b], positions[c]};
        if (Cross2d(corners[2] - corners[1], corners[0] - corners[1]) <= 0)
            visit(i, corners);
    }
}

bool Cast(const CIGrGeoset& geoset, std::span<const GrMatrix> matrices, const Vec3& origin, const Vec3& direction,
          const CastShape& shape, float& distance)
{
    if (!ED_CHECK(shape.radius >= 0 && shape.slope >= 0) ||
        !Transform(geoset, matrices, MakeCastSpace(origin, direction), shape, distance))
        return false;
    const float limit = distance;
    ForEachTriangle(geoset, [&](size_t, const Vec3(&corners)[3])
                    { distance = std::min(distance, TouchTriangle(corners, shape)); });
    return distance < limit;
}

const CIGrGeoset* StaticGeoset(HGrGeoset handle)
{
    return static_cast<const CIGrGeoset*>(GrIdFromHandle(GR_ID_GEOSET, handle));
}
}

bool GrGeosetCastConeRanges(const CIGrGeoset& geoset, std::span<const GrMatrix> matrices, const Vec3& origin,
                            const Vec3& direction, float slope, float& distance)
{
    return ED_CHECK(matrices.size() == 1 || matrices.size() >= geoset.rangeCount) &&
           Cast(geoset, matrices, origin, direction, {0, slope}, distance);
}

bool GrGeosetCastCone(HGrGeoset geoset, const Vec3& origin, const Vec3& direction, float slope, float& distance)
{
    const CIGrGeoset* object = StaticGeoset(geoset);
    return object && Cast(*object, {&GrTransGetMatrix(GR_TRANS_MODEL), 1}, origin, direction, {0, slope}, distance);
}

bool GrGeosetCastCylinder(HGrGeoset geoset, const Vec3& origin, const Vec3& direction, float radius, float& distance)
{
    const CIGrGeoset* object = StaticGeoset(geoset);
    return object && Cast(*object, {&GrTransGetMatrix(GR_TRANS_MODEL), 1}, origin, direction, {radius, 0}, distance);
}

void GrGeosetCollectTriangles(HGrGeoset geoset, const Vec3& origin, const Vec3& direction, float radius,
                              Array<Vec3>& corners)
{
    const CIGrGeoset* object = StaticGeoset(geoset);
    const CastShape shape = {radius, 0};
    if (!object || !ED_CHECK(radius >= 0) ||
        !Transform(*object, {&GrTransGetMatrix(GR_TRANS_MODEL), 1}, MakeCastSpace(origin, direction), shape, INFINITE))
        return;
    const uint8_t* vertices = object->vertices.bytes.Data();
    ForEachTriangle(*object,
                    [&](size_t first, const Vec3(&moved)[3])
                    {
                        if (TouchTriangle(moved, shape) == INFINITE)
                            return;
                        for (const uint16_t index : object->indices.Span().subspan(first, 3))
                            std::memcpy(&corners.Add(), vertices + size_t(index) * object->vertices.stride,
                                        sizeof(Vec3));
                    });
}
