// Dynasets: geosets that their owner fills anew whenever it likes. Devices read them at every draw.
//
// A locked array belongs to its owner until it is unlocked. Its address holds until the next lock or change.
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Graphics/Core/GrFvfFormat.h"
#include "Graphics/Core/GrHandle.h"

#include <span>

// Empty, and bound to one bone of its model.
HGrDynaset GrDynasetCreate(GrFvf format, uint32_t bone);

// Room for as many vertices in the dynaset's format, to be written. The corners enclose them.
void* GrDynasetLockVertices(HGrDynaset dynaset, uint32_t count);
void GrDynasetUnlockVertices(HGrDynaset dynaset, const Vec3& min, const Vec3& max);

// Without indices the vertices are plain triangles.
uint16_t* GrDynasetLockIndices(HGrDynaset dynaset, uint32_t count);
void GrDynasetUnlockIndices(HGrDynaset dynaset);
void GrDynasetSetIndices(HGrDynaset dynaset, std::span<const uint16_t> indices);
