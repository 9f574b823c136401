// Materials, as the other modules of the core see them.
#pragma once

#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrTexInt.h"

// What the render queue needs to place and draw a part.
struct GrMaterialDrawInfo
{
    uint32_t description;       // GR_ID_MATERIAL
    uint32_t materialFlags;     // GrMaterialFlags
    uint32_t textureSet;        // GR_ID_TEXTURE_SET
    uint32_t creationFlags;     // the flags that the maker gave
    uint32_t sortOrder;         // 1 to 16: the bucket
};

// The object behind an HGrMaterial. By itself it draws as its members say, with no textures.
class CIGrMaterial : public HandleObject
{
public:
    // A material that comes from data learns the rest from it when it is first used.
    virtual void Finish() {}
    virtual bool AreTexturesReady() { return true; }
    virtual void TouchTextures(uint32_t, uint32_t, float) {}

    GrMaterialDrawInfo drawInfo = {};
    uint32_t texArrayCount = 0;
    uint32_t transformCount = 0;
    bool isEnabled = true;     // false: its data doesn't fit its textures
};

// These finish a material that comes from data first.
GrMaterialDrawInfo GrMaterialGetDrawInfo(CIGrMaterial& material);
uint32_t GrMaterialGetTexArrayCount(CIGrMaterial& material);     // texture-coordinate sets that its stages read
uint32_t GrMaterialGetTransformCount(CIGrMaterial& material);

// Whether it can be drawn now; a material may wait for its textures.
inline bool GrMaterialIsUsable(CIGrMaterial& material)
{
    return material.isEnabled &&
           (!(material.drawInfo.creationFlags & GR_MATERIAL_WAITS) || material.AreTexturesReady());
}

// Tells the device which textures a part uses at a shader quality from 0 to 3; the priority is the part's depth.
inline void GrMaterialTouchTextures(CIGrMaterial& material, uint32_t device, uint32_t level, float priority)
{
    material.TouchTextures(device, level, priority);
}

// GrMaterialCreate with texture objects in place of handles, and without a handle.
using GrMatObjectLayer = GrMatLayerOf<CIGrTexture*>;
GrRef<CIGrMaterial> GrMaterialCreateObject(std::span<const GrMatObjectLayer> layers, uint32_t flags = 0,
                                           uint32_t sortOrder = GR_SORT_DEFAULT);
