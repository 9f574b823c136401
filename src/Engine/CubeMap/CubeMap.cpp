// Not built yet.
#include "Engine/CubeMap/CubeMap.h"

struct CubeMapSet
{
};

void CubeMapDestroy(CubeMapSet* cubes)
{
    delete cubes;
}

OwnedCubeMaps CubeMapCreate()
{
    return OwnedCubeMaps(new CubeMapSet);
}

OwnedCubeMaps CubeMapImport(std::span<const uint8_t>)
{
    return CubeMapCreate();
}

HGrTextureCube CubeMapFindNearest(CubeMapSet&, const Vec3&)
{
    return nullptr;
}

Owned<HGrTextureCube> CubeMapGetKind(const CubeMapSet&, uint32_t)
{
    return {};
}
