// Flat models: what frames show.
//
// Rectangles are in units of the interface, with y up. Texture coordinates grow downward, so the upper edge of a
// texture rectangle is its y0.
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Graphics/Core/GrHandle.h"
#include "Graphics/Core/GrLayer.h"
#include "Graphics/Image/ImgRect.h"

// A texture by its name, and how it is laid over what lies below. Sizes are powers of two.
struct FrTexture
{
    const char16_t* name;
    ImgSize size;
    GrLayerOp operation = GR_OP_BLEND;
    uint32_t flags = 0;     // GrLayerFlags
};

constexpr Rect FR_WHOLE_TEXTURE = {0, 0, 1, 1};

Owned<HGrModel> FrModelQuad(const Rect& rect, HGrMaterial material, const Rect& texture = FR_WHOLE_TEXTURE);
Owned<HGrModel> FrModelTextureQuad(const Rect& rect, const FrTexture& texture, const ImgRect& texels);

// Keeps the borders (left, bottom, right, top) as they are and stretches what lies between them.
Owned<HGrModel> FrModelNineSlice(const Rect& rect, const FrTexture& texture, const Rect& borders);

// The pattern has a bit for each pixel, and repeats after 32.
Owned<HGrModel> FrModelOutline(const Rect& rect, uint32_t argb, uint32_t pattern = 0xFFFFFFFF);

Owned<HGrMaterial> FrModelTextureMaterial(const FrTexture& texture);

// A plain colour. The material belongs to the frame system, which keeps it while there are frames.
HGrMaterial FrModelColorMaterial(uint32_t argb);

// Textures stay loaded until then.
void FrModelFlushTextureCache();
