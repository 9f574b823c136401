// Waves that run up the shores of a map, near the camera.
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Engine/Services/MsNames.h"
#include "Engine/Services/MsOwned.h"
#include "Graphics/Core/GrHandle.h"

#include <span>

struct TrnLight;

struct ShoreSet;
void ShrDestroy(ShoreSet* shore);
using OwnedShore = MsOwned<ShoreSet, ShrDestroy>;

OwnedShore ShrCreate(const Rect& map);
OwnedShore ShrImport(const Rect& map, std::span<const uint8_t> bytes, const MsNames& names);     // null: damaged

void ShrUpdate(ShoreSet& shore, const Vec3& eye, float seconds, float waterZ);
void ShrSetLight(ShoreSet& shore, const TrnLight& light);
size_t ShrRender(ShoreSet& shore, std::vector<HGrModel>& models);     // answers how many it added
