// Ready-made shapes and plain colours: for markers, water, sky, overlays and effects.
//
// All triangles look outwards. Whoever gets a handle closes it; wrong measures give null after a failed check.
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Graphics/Core/GrHandle.h"

#include <span>

// Where flat shapes have their texture.
enum class GrBuildTexture : uint32_t
{
    AROUND_CENTRE = 0,     // coordinates from -1 to 1
    ONCE = 1               // coordinates from 0 to 1, v against y
};

HGrGeoset GrBuildBoxGeoset(const Vec3& min, const Vec3& max);

// A closed cylinder that stands upright. Its texture wraps around once.
struct GrBuildCylinder
{
    Vec2 centre;
    float z0, z1;
    float radius;
    uint32_t segments;     // at least 3
};
HGrGeoset GrBuildDiscGeoset(const GrBuildCylinder& disc);
HGrModel GrBuildDiscModel(const GrBuildCylinder& disc, HGrMaterial material);

// Flat shapes look along -z.
HGrModel GrBuildFlatDiscModel(const Vec3& centre, uint32_t segments, float radius, GrBuildTexture texture,
                              HGrMaterial material);
HGrGeoset GrBuildQuadGeoset(const Rect& rect, GrBuildTexture texture, float z);
HGrModel GrBuildQuadModel(const Rect& rect, GrBuildTexture texture, float z, HGrMaterial material);

HGrTexture GrBuildColorTextureEx(uint32_t argb, uint32_t textureFlags);
HGrTexture GrBuildColorTexture(uint32_t argb);
HGrTextureCube GrBuildColorTextureCube(uint32_t argb, uint32_t textureFlags);

// Translucent unless the colour is opaque.
HGrMaterial GrBuildColorMaterialEx(uint32_t argb, uint32_t materialFlags, uint32_t textureFlags);
HGrMaterial GrBuildColorMaterial(uint32_t argb);

// The upright cylinder around an axis that encloses all models. Without anything to enclose its radius is 0, and z0 lies
// above z1.
struct GrModelsCylinder
{
    float radius;
    float z0, z1;
};
GrModelsCylinder GrBoundModelsCylinder(std::span<const HGrModel> models, const Vec2& axis);
