// Not built yet.
#include "Engine/Terrain/Terrain.h"

std::optional<float> TrnMeshAltitude(const Terrain&, const Vec2&, float)
{
    return std::nullopt;
}

bool TrnQueryLine(Terrain&, const Vec2&, const Vec2&, std::vector<Vec3>&)
{
    return false;
}

bool TrnQueryCircleGeoset(Terrain&, const Vec2&, float, TrnMarking&)
{
    return false;
}

bool TrnQueryQuadGeoset(Terrain&, const std::array<Vec2, 4>&, TrnMarking&)
{
    return false;
}
