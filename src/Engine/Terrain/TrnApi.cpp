// Not built yet.
#include "Engine/Terrain/Terrain.h"

struct TerrainMesh
{
};
struct TerrainTextures
{
};

Terrain::Terrain(const Rect& world, uint32_t mapFlags) : rect(world), flags(mapFlags)
{
}

Terrain::~Terrain() = default;

OwnedTerrain TrnCreate(const Rect& rect, uint32_t mapFlags)
{
    return OwnedTerrain(new Terrain(rect, mapFlags));
}

void TrnDestroy(Terrain* terrain)
{
    delete terrain;
}
