// Not built yet.
#include "Engine/Terrain/Terrain.h"

OwnedTerrain TrnImport(const Rect& rect, uint32_t mapFlags, std::span<const uint8_t>, const MsNames&, MsProgress&)
{
    return TrnCreate(rect, mapFlags);
}
