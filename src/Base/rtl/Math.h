// Rounding, bit scans, quick estimates and small geometry.
//
// The estimates are not exact, but they are the same on every machine: stored paths depend on their values.
#pragma once

#include "Base/Error/Check.h"
#include "Base/rtl/Array.h"
#include "Base/rtl/RtlMath.h"

#include <array>
#include <bit>

// --- Rounding. Halves go to the even neighbour. Numbers out of range fail their check. ---

constexpr float MATH_MAX_INT = 2097151;
constexpr float MATH_MAX_UINT = 4194303;

// Adding this leaves a float whose lowest bits are the sum's whole part.
constexpr float MATH_INT_MAGIC = 14680064;
constexpr float MATH_UINT_MAGIC = 12582912;
constexpr uint32_t MATH_MAGIC_BITS = 0x3FFFFF;

inline int32_t MathRoundToInt(float x)
{
    if (!ED_CHECK(x >= -MATH_MAX_INT && x <= MATH_MAX_INT))
        return 0;
    return static_cast<int32_t>(std::bit_cast<uint32_t>(x + MATH_INT_MAGIC) & MATH_MAGIC_BITS) - 0x200000;
}

inline int32_t MathCeilToInt(float x)
{
    const int32_t nearest = MathRoundToInt(x);
    return nearest + (static_cast<float>(nearest) < x);
}

inline int32_t MathFloorToInt(float x)
{
    const int32_t nearest = MathRoundToInt(x);
    return nearest - (static_cast<float>(nearest) > x);
}

inline float MathRoundF(float x)
{
    return static_cast<float>(MathRoundToInt(x));
}

inline float MathCeilF(float x)
{
    return static_cast<float>(MathCeilToInt(x));
}

inline float MathFloorF(float x)
{
    return static_cast<float>(MathFloorToInt(x));
}

inline uint32_t MathRoundToUint(float x)
{
    if (!ED_CHECK(x >= -0.5f && x <= MATH_MAX_UINT))
        return 0;
    return std::bit_cast<uint32_t>(x + MATH_UINT_MAGIC) & MATH_MAGIC_BITS;
}

inline uint32_t MathCeilToUint(float x)
{
    const uint32_t nearest = MathRoundToUint(x);
    return nearest + (static_cast<float>(nearest) < x);
}

inline uint32_t MathFloorToUint(float x)
{
    if (!ED_CHECK(x >= 0))
        return 0;
    const uint32_t nearest = MathRoundToUint(x);
    return nearest - (static_cast<float>(nearest) > x);
}

// --- The place of the highest and lowest bit that is set, 0 to 31. The value must not be 0. ---

inline uint32_t MathHighestBit(uint32_t value)
{
    return ED_CHECK(value) ? 31 - static_cast<uint32_t>(std::countl_zero(value)) : 0;
}

inline uint32_t MathLowestBit(uint32_t value)
{
    return ED_CHECK(value) ? static_cast<uint32_t>(std::countr_zero(value)) : 0;
}

// --- Estimates, right to half a percent. The roots are of numbers above 0. ---

struct MathEstimates
{
    std::array<uint32_t, 256> reciprocals, rsqrts, sqrts;
};
extern const MathEstimates MATH_ESTIMATES;

inline float MathFastReciprocal(float x)
{
    const uint32_t bits = std::bit_cast<uint32_t>(x);
    return std::bit_cast<float>(MATH_ESTIMATES.reciprocals[bits >> 15 & 0xFF] + 0x7E800001 - (bits & 0xFF800000));
}

inline float MathFastRsqrt(float x)
{
    const uint32_t bits = std::bit_cast<uint32_t>(x);
    return std::bit_cast<float>(MATH_ESTIMATES.rsqrts[bits >> 16 & 0xFF] - (bits >> 24 << 23) + 0x5E800000);
}

inline float MathFastSqrt(float x)
{
    const uint32_t bits = std::bit_cast<uint32_t>(x);
    return std::bit_cast<float>(MATH_ESTIMATES.sqrts[bits >> 16 & 0xFF] + (((bits >> 24) + 63) << 23));
}

// --- Vectors of length 1 ---

// By the estimate: quick, and right to half a percent.
inline Vec3 Vec3Normalize(const Vec3& v)
{
    return v * MathFastRsqrt(Vec3LengthSquared(v));
}

// Exact. A zero vector stays zero.
Vec3 Vec3NormalizeTo(const Vec3& v);

// Exact. False, and no change, for a zero vector and an infinite one.
bool Vec2NormalizeInPlace(Vec2& v);
bool Vec3NormalizeInPlace(Vec3& v);

// --- Geometry ---

// The points with Vec3Dot(normal, point) + distance == 0; the normal has length 1.
struct MathPlane
{
    Vec3 normal;
    float distance = 0;
};
MathPlane MathPlaneFromPoints(const Vec3& p0, const Vec3& p1, const Vec3& p2);

Vec3 MathClosestPointOnSegment(const Vec3& point, const Vec3& a, const Vec3& b);

// The squared distance from a point to a segment, and where on it the nearest point lies, from 0 at a to 1 at b.
struct MathSegmentDistance
{
    float squared;
    float place;
};
MathSegmentDistance MathPointSegmentDistSqParam2d(const Vec2& point, const Vec2& a, const Vec2& b);
float MathPointSegmentDistSq2d(const Vec2& point, const Vec2& a, const Vec2& b);

// Whether the segments from p to p + dp and from q to q + dq meet. Parallel ones never do.
bool MathSegmentsIntersect2d(const Vec2& p, const Vec2& dp, const Vec2& q, const Vec2& dq);

// The lines meet at p + s * dp, which is q + u * dq. False when they are parallel.
bool MathIntersectLines2d(const Vec2& p, const Vec2& dp, const Vec2& q, const Vec2& dq, float& s, float& u);

// A line enters a circle at p + t0 * d and leaves it at p + t1 * d. False, and no values, when it misses it.
struct MathCircle
{
    Vec2 centre;
    float radius = 0;
};
bool MathIntersectLineCircle2d(const MathCircle& circle, const Vec2& p, const Vec2& d, float& t0, float& t1);

// The same, but true only when the segment from p to p + d touches the circle or lies in it.
bool MathIntersectSegmentCircle2d(const MathCircle& circle, const Vec2& p, const Vec2& d, float& t0, float& t1);

// The distances at which a ray enters and leaves a circle; a ray that starts inside entered it at a negative one.
// The direction may have any length but 0. False when the ray misses the circle.
bool MathRayCircle(const Vec2& origin, const Vec2& direction, const MathCircle& circle, float& t0, float& t1);

// --- Smoothing: a value that follows its target like a damped spring ---

struct SmoothValue
{
    float smoothTime = 0;     // seconds; 0 follows at once
    float current = 0;
    float target = 0;
    float velocity = 0;
};
void SmoothValueUpdate(SmoothValue& value, float seconds);

// --- Grids of floats in tiles of 32 x 32, row by row within a tile and from tile to tile ---

constexpr uint32_t TILE_GRID_SIZE = 32;

struct TileGrid
{
    uint32_t tilesPerRow = 0;
    Array<float*> tiles;
};

// Walks the rows between two columns in runs, each the part of a row that lies in one tile. After the last row comes
// the first again. The grid must have tiles while it is walked.
class TileGridIter
{
public:
    TileGridIter(const TileGrid& grid, uint32_t startX, uint32_t endX) : m_grid(grid), m_startX(startX), m_endX(endX) {}

    void Seek(uint32_t x, uint32_t y);     // a place beyond the last tile stands for (0, 0)
    void Next();                           // on to the next run

    uint32_t X() const { return m_x; }
    uint32_t Y() const { return m_y; }
    std::span<float> Run() const { return m_run; }

private:
    uint32_t TileAt(uint32_t x, uint32_t y) const
    {
        return y / TILE_GRID_SIZE * m_grid.tilesPerRow + x / TILE_GRID_SIZE;
    }

    const TileGrid& m_grid;
    uint32_t m_startX, m_endX;
    uint32_t m_x = 0, m_y = 0;
    std::span<float> m_run;
};
