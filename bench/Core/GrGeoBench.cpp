#include "Graphics/Core/GrGeo.h"
#include "Graphics/Core/GrTrans.h"
#include "Support/Figure.h"

#include <cmath>
#include <random>

namespace
{
constexpr uint32_t SIDE = 72;     // squares; each has two triangles
constexpr size_t RAYS = 64;

// Hills over a square of side 1, seen from above.
struct Hills
{
    std::vector<Vec3> corners;
    std::vector<uint16_t> indices;

    Hills()
    {
        std::mt19937 random(1);
        std::uniform_real_distribution<float> height(10, 10.02f);
        for (uint32_t y = 0; y <= SIDE; ++y)
            for (uint32_t x = 0; x <= SIDE; ++x)
            {
                corners.push_back({static_cast<float>(x) / SIDE, static_cast<float>(y) / SIDE, height(random)});
                if (x == SIDE || y == SIDE)
                    continue;
                const uint32_t i = y * (SIDE + 1) + x;
                for (const uint32_t corner : {i, i + SIDE + 1, i + 1, i + 1, i + SIDE + 1, i + SIDE + 2})
                    indices.push_back(static_cast<uint16_t>(corner));
            }
    }
};

// The usual test of one triangle after the other, in the geoset's own space.
float CastPlainly(const Hills& hills, const Vec3& origin, const Vec3& direction)
{
    float nearest = 1000;
    for (size_t i = 0; i < hills.indices.size(); i += 3)
    {
        const Vec3& a = hills.corners[hills.indices[i]];
        const Vec3 ab = hills.corners[hills.indices[i + 1]] - a, ac = hills.corners[hills.indices[i + 2]] - a;
        const Vec3 p = Vec3Cross(direction, ac);
        const float determinant = Vec3Dot(ab, p);
        if (determinant <= 1e-12f)
            continue;
        const Vec3 t = origin - a;
        const float u = Vec3Dot(t, p);
        if (u < 0 || u > determinant)
            continue;
        const Vec3 q = Vec3Cross(t, ab);
        const float v = Vec3Dot(direction, q);
        if (v >= 0 && u + v <= determinant)
            nearest = std::min(nearest, Vec3Dot(ac, q) / determinant);
    }
    return nearest;
}
}

BENCH(GeosetRayCasts)
{
    const Hills hills;
    const HGrGeoset geoset =
        GrGeosetCreate(static_cast<uint32_t>(hills.corners.size()), GR_FVF_POSITION, hills.corners.data(),
                       static_cast<uint32_t>(hills.indices.size()), hills.indices.data());
    GrTransLoadIdentity(GR_TRANS_MODEL);
    std::mt19937 random(2);
    std::uniform_real_distribution<float> place(0.1f, 0.9f);
    std::vector<Vec3> origins;
    for (size_t i = 0; i < RAYS; ++i)
        origins.push_back({place(random), place(random), 0});
    constexpr Vec3 DOWN = {0, 0, 1};
    CompareSpeed(
        "ray casts on 10,000 triangles beside a plain loop", 1,
        [&]
        {
            for (const Vec3& origin : origins)
            {
                float distance = 1000;
                GrGeosetCastCone(geoset, origin, DOWN, 0, distance);
                Keep(distance);
            }
        },
        [&]
        {
            for (const Vec3& origin : origins)
                Keep(CastPlainly(hills, origin, DOWN));
        });
    float ours = 1000;
    GrGeosetCastCone(geoset, origins[0], DOWN, 0, ours);
    Require(std::fabs(ours - CastPlainly(hills, origins[0], DOWN)) <= 1e-3f, "hitting what the plain loop hits");
    HandleClose(geoset);
}
