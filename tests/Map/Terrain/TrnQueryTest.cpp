#include "DrawnGround.h"
#include "Graphics/Core/GrGeoInt.h"
#include "Support/Allocations.h"

#include <gtest/gtest.h>

#include <cmath>

namespace
{
constexpr Rect WORLD = BlockRect(2, 2);

// The plain height of the ground, from the two triangles of its cell.
float HeightAt(const Terrain& terrain, const Vec2& point)
{
    const float x = (point.x - terrain.rect.x0) / MAP_CELL, y = (terrain.rect.y1 - point.y) / MAP_CELL;
    const auto column = static_cast<uint32_t>(x), row = static_cast<uint32_t>(y);
    const float u = x - std::floor(x), v = y - std::floor(y);
    const auto at = [&](uint32_t i, uint32_t j) { return terrain.heights.At(column + i, row + j); };
    return u + v <= 1 ? at(0, 0) + u * (at(1, 0) - at(0, 0)) + v * (at(0, 1) - at(0, 0))
                      : at(1, 1) + (1 - u) * (at(0, 1) - at(1, 1)) + (1 - v) * (at(1, 0) - at(1, 1));
}

float HighestIn(const Terrain& terrain, const Vec2& centre, float radius)
{
    constexpr int STEPS = 60;
    float z = HeightAt(terrain, centre);
    for (int y = -STEPS; y <= STEPS; ++y)
        for (int x = -STEPS; x <= STEPS; ++x)
            if (x * x + y * y < STEPS * STEPS)
                z = std::min(z, HeightAt(terrain, centre + Vec2{float(x), float(y)} * (radius / STEPS)));
    return z;
}

uint32_t VerticesOf(const TrnMarking& marking)
{
    const HGrGeoset geoset = marking.geoset.get();
    return static_cast<CIGrDynamicGeoset*>(GrIdFromHandle(GR_ID_DYNAMIC_GEOSET, geoset))->GetVertexCount();
}
}

TEST(TrnQuery, AltitudeIsTheHighestGroundInTheDisc)
{
    Terrain terrain(WORLD, 0);
    Shape(terrain, [](uint32_t x, uint32_t y) { return 90 * std::sin(float(x)) * std::cos(1.7f * float(y)); });
    std::mt19937 random(5);
    std::uniform_real_distribution<float> inside(400, 5600), size(1, 300);
    for (int i = 0; i < 60; ++i)
    {
        const Vec2 point = {WORLD.x0 + inside(random), WORLD.y0 + inside(random)};
        const float radius = i % 3 ? size(random) : 0;
        const std::optional<TrnGround> ground = TrnQueryAltitude(terrain, point, radius);
        ASSERT_TRUE(ground);
        const float sampled = HighestIn(terrain, point, std::max(radius, 1.0f));
        EXPECT_LE(ground->z, sampled + 0.01f) << i;
        EXPECT_NEAR(ground->z, sampled, 1 + radius / 20) << i;
    }
}

TEST(TrnQuery, ASummitBetweenLongSidesIsSeen)
{
    Terrain terrain(WORLD, 0);
    Shape(terrain, [](uint32_t x, uint32_t y) { return x == 10 && y == 10 ? -500.0f : 0.0f; });
    const Vec2 summit = {WORLD.x0 + 960, WORLD.y1 - 960};
    EXPECT_EQ(TrnQueryAltitude(terrain, summit + Vec2{3, 2}, 5)->z, -500);
}

TEST(TrnQuery, TheSeaCanBeGround)
{
    const struct
    {
        float height;
        uint32_t flags;
        float z;
    } cases[] = {{-100, 0, -100}, {-100, MAP_SEA_IS_GROUND, -100}, {50, 0, 50}, {50, MAP_SEA_IS_GROUND, 0}};
    for (const auto& c : cases)
    {
        Terrain terrain(WORLD, c.flags);
        Shape(terrain, [&](uint32_t, uint32_t) { return c.height; });
        const auto ground = TrnQueryAltitude(terrain, {0, 0}, 0);
        ASSERT_TRUE(ground);
        EXPECT_EQ(ground->z, c.z);
        EXPECT_NEAR(ground->Normal().z, -1, 0.01f);
        EXPECT_FALSE(TrnQueryAltitude(terrain, {WORLD.x0 - 10, 0}, 1));

        float distance = 1000;
        ASSERT_TRUE(TrnIntersectSegment(terrain, {10, 10, -500}, {0, 0, 1}, distance));
        EXPECT_NEAR(distance, c.z + 500, 0.01f);
        distance = 1000;
        EXPECT_FALSE(TrnIntersectSegment(terrain, {10, 10, 500}, {0, 0, -1}, distance));     // from below
        EXPECT_EQ(distance, 1000);
    }
}

TEST(TrnQuery, NormalsFollowTheSlope)
{
    Terrain terrain(WORLD, 0);
    Shape(terrain, [](uint32_t x, uint32_t) { return 96.0f * float(x); });
    for (const float radius : {0.0f, 95.9f, 96.0f, 400.0f})
    {
        const Vec3 normal = TrnQueryNormal(terrain, {0, 500}, radius);
        EXPECT_NEAR(normal.x, 0.7071f, 0.01f) << radius;
        EXPECT_NEAR(normal.y, 0, 0.01f);
        EXPECT_NEAR(normal.z, -0.7071f, 0.01f);
    }
    EXPECT_EQ(TrnCellNormal(terrain, {WORLD.x0 - 1, 0}), (Vec3{0, 0, -1}));     // agents ask for such places
    EXPECT_EQ(TrnCellNormal(terrain, {WORLD.x0 + 5, WORLD.y1 + 1}), (Vec3{0, 0, -1}));
}

TEST(TrnQuery, RaysMeetTheFirstGroundOnTheirWay)
{
    Terrain terrain(WORLD, 0);
    ShapeHills(terrain, 4);
    std::mt19937 random(6);
    std::uniform_real_distribution<float> inside(100, 6000), height(-3000, -300);
    int hits = 0;
    for (int i = 0; i < 300; ++i)
    {
        const Vec3 from = {WORLD.x0 + inside(random), WORLD.y0 + inside(random), height(random)};
        const Vec3 to = {WORLD.x0 + inside(random), WORLD.y0 + inside(random), 400};
        if (HeightAt(terrain, {from.x, from.y}) < from.z)
            continue;
        const std::optional<float> fraction = TrnIntersectLine(terrain, from, to);
        float first = 2;
        for (float t = 0; t < 1 && first > 1; t += 1 / 4000.0f)
        {
            const Vec3 at = from + (to - from) * t;
            if (HeightAt(terrain, {at.x, at.y}) < at.z)
                first = t;
        }
        ASSERT_EQ(fraction.has_value(), first <= 1) << i;
        if (fraction)
        {
            ++hits;
            EXPECT_LE(*fraction, first + 1e-4f);
            const Vec3 at = from + (to - from) * *fraction;
            EXPECT_NEAR(HeightAt(terrain, {at.x, at.y}), at.z, 0.5f);
        }
    }
    EXPECT_GT(hits, 100);
    float distance = 50000;     // longer ones are cut
    EXPECT_FALSE(TrnIntersectSegment(terrain, {0, 0, -45000}, {0, 0, 1}, distance));
}

TEST(TrnQuery, SurfacesComeFromTheTextures)
{
    Terrain terrain(WORLD, 0);
    terrain.groups = {0, 1};
    terrain.surfaces = {16, 12};
    terrain.textures.At(3, 4) = 1;
    EXPECT_EQ(TrnGetSurface(terrain, {WORLD.x0 + 3 * 96 + 5, WORLD.y1 - 4 * 96 - 5}), 12u);
    EXPECT_EQ(TrnGetSurface(terrain, {WORLD.x0 + 5, WORLD.y1 - 5}), 16u);
    EXPECT_EQ(TrnGetSurface(terrain, {WORLD.x0 - 5, WORLD.y1 - 5}), 0u);
}

TEST(TrnQueryMesh, AnswersTheTrianglesThatAreDrawn)
{
    DrawnGround ground;
    const Vec3 eye = ground.Eye(1.5f, 1.5f);
    ground.Finish(eye);
    Terrain& terrain = ground.terrain;

    // Beside the eye every cell is drawn, so both ways agree.
    for (const float radius : {0.0f, 40.0f, 500.0f})
        EXPECT_NEAR(*TrnMeshAltitude(terrain, {eye.x + 7, eye.y + 9}, radius),
                    TrnQueryAltitude(terrain, {eye.x + 7, eye.y + 9}, radius)->z, 0.1f);
    EXPECT_FALSE(TrnMeshAltitude(terrain, {terrain.rect.x0 - 50, 0}, 1));

    // Each bend lies on the ground, in order, and none twice.
    std::vector<Vec3> points;
    const Vec2 from = {eye.x - 900, eye.y - 300}, to = {eye.x + 1100, eye.y + 500};
    ASSERT_TRUE(TrnQueryLine(terrain, from, to, points));
    ASSERT_GT(points.size(), 40u);
    EXPECT_NEAR(points.front().x, from.x, 0.1f);
    EXPECT_NEAR(points.back().x, to.x, 0.1f);
    for (size_t i = 1; i + 1 < points.size(); ++i)
    {
        EXPECT_GT(points[i].x, points[i - 1].x - 0.11f);
        EXPECT_NEAR(points[i].z, HeightAt(terrain, {points[i].x, points[i].y}), 0.5f);
    }

#ifdef __SANITIZE_ADDRESS__
    // The camera asks at every frame.
    EXPECT_EQ(CountSteadyAllocations(
                  [&]
                  {
                      points.clear();
                      TrnQueryLine(terrain, from, to, points);
                  }),
              0u);
#endif

    points.clear();
    EXPECT_FALSE(TrnQueryLine(terrain, {9e4f, 9e4f}, {9e4f, 8e4f}, points));
    EXPECT_EQ(points, (std::vector<Vec3>{{9e4f, 9e4f, 0}, {9e4f, 8e4f, 0}}));
}

TEST(TrnQueryMesh, MarkingsChangeOnlyWithTheGroundUnderThem)
{
    DrawnGround ground;
    const Vec3 eye = ground.Eye(1.5f, 1.5f);
    ground.Finish(eye);
    TrnMarking marking;
    EXPECT_TRUE(TrnQueryCircleGeoset(ground.terrain, {eye.x, eye.y}, 100, marking));
    const HGrGeoset geoset = marking.geoset.get();
    ASSERT_TRUE(geoset);
    EXPECT_FALSE(TrnQueryCircleGeoset(ground.terrain, {eye.x, eye.y}, 100, marking));
    EXPECT_EQ(marking.geoset.get(), geoset);

#ifdef __SANITIZE_ADDRESS__
    // As below somebody who moves.
    float place = 0;
    EXPECT_EQ(CountSteadyAllocations(
                  [&]
                  {
                      place = 50 - place;
                      TrnQueryCircleGeoset(ground.terrain, {eye.x + place, eye.y}, 100, marking);
                  }),
              0u);
#endif

    // All triangles of a square that covers just one cell, and those that touch its sides.
    const float x = ground.terrain.rect.x0 + 40 * 96 + 10, y = ground.terrain.rect.y1 - 40 * 96 - 10;
    EXPECT_TRUE(TrnQueryQuadGeoset(ground.terrain, {{{x, y}, {x + 20, y}, {x + 20, y - 20}, {x, y - 20}}}, marking));
    EXPECT_EQ(VerticesOf(marking), 3u);
    EXPECT_TRUE(TrnQueryCircleGeoset(ground.terrain, {9e4f, 0}, 100, marking));
    EXPECT_FALSE(marking.geoset);
    EXPECT_EQ(marking.signature, 0u);
}
