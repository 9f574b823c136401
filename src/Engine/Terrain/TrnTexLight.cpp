// Not built yet.
#include "Engine/Terrain/Terrain.h"

TrnLightTexture TrnGetChunkLightTexture(const Terrain&, uint32_t, uint32_t)
{
    return {};
}
