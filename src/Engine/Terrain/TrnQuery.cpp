// Not built yet.
#include "Engine/Terrain/Terrain.h"

std::optional<TrnGround> TrnQueryAltitude(const Terrain&, const Vec2&, float)
{
    return TrnGround();
}

Vec3 TrnCellNormal(const Terrain&, const Vec2&)
{
    return {0, 0, -1};
}

Vec3 TrnQueryNormal(const Terrain&, const Vec2&, float)
{
    return {0, 0, -1};
}

bool TrnIsInShade(const Terrain&, const Vec2&)
{
    return false;
}

bool TrnIntersectSegment(const Terrain&, const Vec3&, const Vec3&, float&)
{
    return false;
}

std::optional<float> TrnIntersectLine(const Terrain&, const Vec3&, const Vec3&)
{
    return std::nullopt;
}

uint32_t TrnGetSurface(const Terrain&, const Vec2&)
{
    return 0;
}
