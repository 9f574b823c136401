// What surrounds some places of a map, as cube textures for whatever shines.
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Engine/Services/MsOwned.h"
#include "Graphics/Core/GrHandle.h"

#include <cstdint>
#include <span>

struct CubeMapSet;
void CubeMapDestroy(CubeMapSet* cubes);
using OwnedCubeMaps = MsOwned<CubeMapSet, CubeMapDestroy>;

OwnedCubeMaps CubeMapCreate();
OwnedCubeMaps CubeMapImport(std::span<const uint8_t> bytes);     // null: damaged

// Lent, never null: grey when the map has none.
HGrTextureCube CubeMapFindNearest(CubeMapSet& cubes, const Vec3& point);
Owned<HGrTextureCube> CubeMapGetKind(const CubeMapSet& cubes, uint32_t kind);
