#include "Base/rtl/Math.h"
#include "Base/rtl/Polygon.h"
#include "Support/CheckRecorder.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

TEST(Math, RoundsAsTheProcessorDoes)
{
    std::mt19937 random(1);
    for (int i = 0; i < 200000; ++i)
    {
        // Halves and whole numbers among them, large and small.
        float x = static_cast<float>(static_cast<int32_t>(random()) >> random() % 30) / 4;
        x = std::clamp(x, -MATH_MAX_INT, MATH_MAX_INT);
        ASSERT_EQ(MathRoundToInt(x), std::lrint(x)) << x;
        ASSERT_EQ(MathCeilToInt(x), std::ceil(x)) << x;
        ASSERT_EQ(MathFloorToInt(x), std::floor(x)) << x;
        ASSERT_EQ(MathRoundToUint(std::abs(x)), std::lrint(std::abs(x))) << x;
        ASSERT_EQ(MathCeilToUint(std::abs(x)), std::ceil(std::abs(x))) << x;
        ASSERT_EQ(MathFloorToUint(std::abs(x)), std::floor(std::abs(x))) << x;
    }

    CheckRecorder checks;
    EXPECT_EQ(MathRoundToUint(-0.25f), 0u);
    EXPECT_EQ(MathRoundToUint(MATH_MAX_UINT), 4194303u);
    EXPECT_EQ(checks.Take(), 0u);
    for (const float x : {3e6f, -3e6f, NAN})
        EXPECT_EQ(MathRoundToInt(x), 0);
    EXPECT_EQ(MathFloorToUint(-0.25f), 0u);
    EXPECT_EQ(checks.Take(), 4u);
}

TEST(Math, EstimatesAreCloseAndNeverChange)
{
    for (float x = 1e-30f; x < 1e30f; x *= 1.0137f)
    {
        ASSERT_NEAR(MathFastReciprocal(x) * x, 1, 0.004) << x;
        ASSERT_NEAR(MathFastRsqrt(x) * std::sqrt(x), 1, 0.005) << x;
        ASSERT_NEAR(MathFastSqrt(x) / std::sqrt(x), 1, 0.005) << x;
    }
    EXPECT_EQ(std::bit_cast<uint32_t>(MathFastReciprocal(1)), 0x3F7F8041u);
    EXPECT_EQ(std::bit_cast<uint32_t>(MathFastRsqrt(0.5f)), 0x3FB450FDu);
    EXPECT_EQ(std::bit_cast<uint32_t>(MathFastRsqrt(0.5f + 1 / 256.0f)), 0x3FB39F1Au);
    EXPECT_EQ(MathFastRsqrt(1 - 1 / 256.0f), 1);
    EXPECT_EQ(std::bit_cast<uint32_t>(MathFastSqrt(0.5f)), 0x3F35B99Du);
    EXPECT_EQ(std::bit_cast<uint32_t>(MathFastSqrt(1 - 1 / 256.0f)), 0x3F7FFFFFu);
}

TEST(Math, MakesVectorsAndPlanesOfLengthOne)
{
    Vec3 v = {3, 0, 4};
    EXPECT_TRUE(Vec3NormalizeInPlace(v));
    EXPECT_FLOAT_EQ(v.x, 0.6f);
    EXPECT_FLOAT_EQ(v.z, 0.8f);
    Vec3 zero;
    EXPECT_FALSE(Vec3NormalizeInPlace(zero));
    EXPECT_EQ(Vec3NormalizeTo(zero), Vec3());
    Vec3 endless = {INFINITY, 5, 0};
    EXPECT_FALSE(Vec3NormalizeInPlace(endless));
    EXPECT_EQ(endless, Vec3(INFINITY, 5, 0));
    for (const float length : {1e-45f, 2.7e-23f, 1e30f})     // whose squares are no good
    {
        Vec2 flat = {0, length};
        EXPECT_TRUE(Vec2NormalizeInPlace(flat));
        EXPECT_EQ(flat, Vec2(0, 1));
        EXPECT_NEAR(Vec3LengthSquared(Vec3NormalizeTo({length, -length, length})), 1, 1e-6) << length;
    }

    const MathPlane plane = MathPlaneFromPoints({0, 0, 5}, {1, 0, 5}, {0, 1, 5});
    for (const Vec3 point : {Vec3{0, 0, 5}, Vec3{9, -7, 5}})
        EXPECT_NEAR(Vec3Dot(plane.normal, point) + plane.distance, 0, 1e-5);
    EXPECT_FLOAT_EQ(plane.normal.z, 1);
}

TEST(Math, MeasuresToSegments)
{
    const Vec3 a = {1, 1, 1}, b = {5, 1, 1};
    EXPECT_EQ(MathClosestPointOnSegment({0, 9, 1}, a, b), a);
    EXPECT_EQ(MathClosestPointOnSegment({3, 9, 1}, a, b), Vec3(3, 1, 1));
    EXPECT_EQ(MathClosestPointOnSegment({8, 9, 1}, a, b), b);
    EXPECT_EQ(MathPointSegmentDistSq2d({3, 3}, {0, 0}, {6, 0}), 9);
    EXPECT_EQ(MathPointSegmentDistSq2d({9, 4}, {0, 0}, {6, 0}), 25);
    EXPECT_EQ(MathPointSegmentDistSqParam2d({3, 3}, {0, 0}, {6, 0}).place, 0.5f);
    // A segment without length is a point.
    EXPECT_EQ(MathPointSegmentDistSq2d({3, 4}, {0, 0}, {0, 0}), 25);
}

TEST(Math, IntersectsSegmentsAndCircles)
{
    EXPECT_TRUE(MathSegmentsIntersect2d({0, 0}, {4, 4}, {0, 4}, {4, -4}));
    EXPECT_TRUE(MathSegmentsIntersect2d({0, 4}, {4, -4}, {0, 0}, {4, 4}));
    EXPECT_TRUE(MathSegmentsIntersect2d({0, 0}, {4, 0}, {4, 0}, {0, 5}));     // end to end
    EXPECT_FALSE(MathSegmentsIntersect2d({0, 0}, {1, 1}, {0, 4}, {4, -4}));
    EXPECT_FALSE(MathSegmentsIntersect2d({0, 0}, {4, 4}, {1, 1}, {4, 4}));     // parallel

    const MathCircle circle = {{5, 0}, 2};
    const struct
    {
        Vec2 from, along;
        bool line, segment;
    } cases[] = {
        {{0, 0}, {10, 0}, true, true},  {{0, 0}, {1, 0}, true, false}, {{4, 0}, {1, 0}, true, true},
        {{0, 3}, {9, 0}, false, false}, {{4, 0}, {0, 0}, false, true}, {{0, 0}, {0, 0}, false, false},
    };
    for (const auto& c : cases)
    {
        float t0, t1;
        EXPECT_EQ(MathIntersectLineCircle2d(circle, c.from, c.along, t0, t1), c.line) << c.from.x << " " << c.along.x;
        EXPECT_EQ(MathIntersectSegmentCircle2d(circle, c.from, c.along, t0, t1), c.segment)
            << c.from.x << " " << c.along.x;
    }
    float t0, t1;
    ASSERT_TRUE(MathRayCircle({0, 0}, {10, 0}, circle, t0, t1));
    EXPECT_FLOAT_EQ(t0, 3);
    EXPECT_FLOAT_EQ(t1, 7);
    EXPECT_FALSE(MathRayCircle({0, 0}, {-1, 0}, circle, t0, t1));
    EXPECT_FALSE(MathRayCircle({5, 0}, {0, 0}, circle, t0, t1));
}

TEST(Math, SmoothsTowardsTheTarget)
{
    SmoothValue value = {.smoothTime = 0.5f, .current = 0, .target = 10, .velocity = 0};
    float before = value.current;
    for (int frame = 0; frame < 200; ++frame)
    {
        SmoothValueUpdate(value, 0.016f);
        ASSERT_GE(value.current, before);
        ASSERT_LE(value.current, 10.001f);
        before = value.current;
    }
    EXPECT_NEAR(value.current, 10, 0.01);

    SmoothValue atOnce = {.smoothTime = 0, .current = 0, .target = 10, .velocity = 3};
    SmoothValueUpdate(atOnce, 0.016f);
    EXPECT_EQ(atOnce.current, 10);
    EXPECT_EQ(atOnce.velocity, 0);
}

TEST(Math, WalksTiledGridsRowByRow)
{
    // Two tiles wide, one high; each value tells its place.
    std::array<std::array<float, 1024>, 2> tiles;
    for (size_t i = 0; i < 2048; ++i)
        tiles[i % 64 / 32][i / 64 * 32 + i % 32] = static_cast<float>(i);
    TileGrid grid;
    grid.tilesPerRow = 2;
    grid.tiles.Append(tiles[0].data());
    grid.tiles.Append(tiles[1].data());

    TileGridIter at(grid, 20, 50);
    at.Seek(20, 30);
    for (const uint32_t row : {30u, 31u})
        for (uint32_t x = 20; x < 50; at.Next())
        {
            ASSERT_EQ(at.X(), x);
            ASSERT_EQ(at.Y(), row);
            for (const float value : at.Run())
                ASSERT_EQ(value, static_cast<float>(row * 64 + x++));
        }
    EXPECT_EQ(at.Y(), 0u);
}

TEST(Polygon, TellsInsideFromOutsideOnWholeMaps)
{
    // Cross products on a map of this size go far beyond what an integer holds.
    const Vec2 outline[] = {{-1e5f, -1e5f}, {1e5f, -1e5f}, {1e5f, 1e5f}, {0, 0}, {-1e5f, 1e5f}};
    EXPECT_TRUE(PolygonContainsPoint({-5e4f, 0}, outline));
    EXPECT_TRUE(PolygonContainsPoint({0, -10}, outline));
    EXPECT_FALSE(PolygonContainsPoint({0, 10}, outline));
    EXPECT_FALSE(PolygonContainsPoint({2e5f, 0}, outline));

    const Vec2 square[] = {{0, 0}, {0, 4}, {4, 4}, {4, 0}};
    const PolygonCircle circle = PolygonCentre(square);
    EXPECT_EQ(circle.centre, Vec2(2, 2));
    EXPECT_EQ(circle.radiusSquared, 8);
    const Vec2 closed[] = {{0, 0}, {0, 4}, {4, 4}, {4, 0}, {0, 0}};
    EXPECT_EQ(PolygonWinding({2, 2}, closed), -1);
}
