// Not built yet.
#include "Base/rtl/Math.h"
#include "Engine/Terrain/TrnInt.h"

#include <cmath>

namespace
{
// The normal, on the ground's lower side, of a triangle between a corner and two of its neighbours.
Vec3 TriangleNormal(float stepX, float stepY)
{
    return Vec3Normalize({-stepX * MAP_CELL, -stepY * MAP_CELL, MAP_CELL * MAP_CELL});
}

// How much of the sun's light reaches a corner, 0 to 255. The sun stands over the west edge.
uint8_t IntensityAt(const MsGrid<float>& heights, uint32_t column, uint32_t row, const Vec2& ray)
{
    const float centre = heights.At(column, row);
    const float west = column ? centre - heights.At(column - 1, row) : 0;
    const float east = column < heights.Columns() ? heights.At(column + 1, row) - centre : 0;
    const float north = row ? centre - heights.At(column, row - 1) : 0;
    const float south = row < heights.Rows() ? heights.At(column, row + 1) - centre : 0;
    const Vec3 normal = Vec3Normalize(TriangleNormal(west, north) + TriangleNormal(east, north) +
                                      TriangleNormal(west, south) + TriangleNormal(east, south));
    const float dark = 1 - std::clamp(normal.x * ray.x + normal.z * ray.y, 0.0f, 1.0f);
    return static_cast<uint8_t>(MathRoundToUint((1 - dark * dark * dark * dark) * 255));
}
}

void TrnLightRegion(const MsGrid<float>& heights, const PartitionRange& corners, float sunElevation,
                    MsGrid<uint8_t>& intensity)
{
    const Vec2 ray = {std::cos(sunElevation), std::sin(sunElevation)};     // along x and z
    for (auto row = static_cast<uint32_t>(corners.y0); row < static_cast<uint32_t>(corners.y1); ++row)
        for (auto column = static_cast<uint32_t>(corners.x0); column < static_cast<uint32_t>(corners.x1); ++column)
            intensity.At(column, row) = IntensityAt(heights, column, row, ray);
}

TrnLightTexture TrnGetChunkLightTexture(const Terrain&, uint32_t, uint32_t)
{
    return {};
}
