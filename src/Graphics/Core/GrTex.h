// Textures: made from pixels, loaded from files, drawn into, and changed in place.
//
// Textures of one file share their pixels. Those that may be changed (GR_TEX_MODIFIABLE) get pixels of their own with
// the first change; changes may wait for a later frame, but not for the device. Sides are powers of two from 4 on,
// except those of render targets. Game thread only. Whoever gets a handle closes it.
#pragma once

#include "Base/rtl/File.h"
#include "Graphics/Core/GrHandle.h"
#include "Graphics/Image/ImgBlt.h"
#include "Graphics/Image/ImgUnpack.h"

#include <functional>

enum GrTextureFlags : uint32_t
{
    GR_TEX_TAKE_PIXELS = 0x1,      // GrTextureCreate frees the image, or keeps it
    GR_TEX_KEEP_SOURCE = 0x2,      // the pixels stay in memory when the device has them
    GR_TEX_CURSOR = 0x4,           // 32 x 32, one level
    GR_TEX_MORE_DETAIL = 0x8,      // devices that save memory leave out one level fewer
    GR_TEX_FULL_DETAIL = 0x10,     // devices that save memory leave out no level
    GR_TEX_ONE_LEVEL = 0x20,
    GR_TEX_MODIFIABLE = 0x40,
    GR_TEX_AVOID_DXT1 = 0x80,            // where a device does it badly
    GR_TEX_KEEP_LEVEL_COUNT = 0x100,     // the count that is given, instead of the full chain
    GR_TEX_PRIORITY = 0x200,             // stays on the device before others
    GR_TEX_RENDER_TARGET = 0x10000,      // only devices hold pixels
    GR_TEX_RELOADABLE = 0x20000,         // pixels leave the memory once the device has them; the file has them still
    GR_TEX_ONLY_SOURCE = 0x40000         // others are made from it; its pixels leave when that was long ago
};

// --- Creation; null after a failed check ---

// Levels that the image lacks are made from those it has. Formats with a palette are refused.
HGrTexture GrTextureCreate(const ImgView& image, uint32_t flags = 0);

// Transparent black until something is copied into it. A level count needs GR_TEX_KEEP_LEVEL_COUNT.
HGrTexture GrTextureCreateEmpty(ImgPixelFormat format, ImgSize size, uint32_t levelCount = 0, uint32_t flags = 0);

HGrTexture GrTextureCreateRenderTarget(ImgSize size, bool withAlpha);
HGrTexture GrTextureCreateRenderTargetEx(ImgSize size, ImgPixelFormat format, bool priority);
void GrTextureSetRenderTargetSize(HGrTexture texture, ImgSize size, ImgPixelFormat format);

// From now on the pixels leave the memory once the device has them, and are painted anew when it wants them again. Not for
// textures that may be changed.
using GrTexturePaint = std::function<void(const ImgView& image)>;
void GrTextureSetPainter(HGrTexture texture, GrTexturePaint paint);

// The file may arrive later: until then the texture is transparent, and so it stays when the file is missing or no
// texture.
HGrTexture GrTextureLoad(const FileRef& file, uint32_t flags = 0);

// Another texture with the same pixels; each may be changed without the other.
HGrTexture GrTextureDuplicate(HGrTexture texture);

// --- Changes, for modifiable textures ---

// Copies a texture to a point of another. Modes are those of ImgBltMode.
void GrTextureBlt(HGrTexture to, ImgPoint at, HGrTexture from, uint32_t mode = IMG_BLT_REPLACE);
void GrTextureBltRect(HGrTexture to, ImgPoint at, HGrTexture from, const ImgRect& rect, uint32_t fromLevel = 0,
                      uint32_t mode = IMG_BLT_REPLACE);

// What changes nothing: brightness 0, contrast 1, hue 0 (radians), saturation 1, value 1.
struct GrColorChange
{
    float brightness = 0;
    float contrast = 1;
    float hue = 0;
    float saturation = 1;
    float value = 1;
};
void GrTextureAdjustColors(HGrTexture texture, const GrColorChange& change);

// Halves the texture by dropping its largest level. Devices learn of it only when they are notified.
void GrTextureRemoveLevel(HGrTexture texture, bool notify);

void GrTextureApplyUnpack(HGrTexture texture, ImgUnpackHalf half);

// --- Other ---

// A number for the pixels behind the texture. Textures have the same one as long as they share them.
uint32_t GrTextureGetPixels(HGrTexture texture);

// The alpha of a DXT5 texture at a place that runs from 0 to 1 in both directions. Waits for the texture's file.
uint32_t GrTextureSampleAlpha(HGrTexture texture, float u, float v, uint32_t level = 0);

// Off: neither changes nor files that were read wait for a later frame.
void GrTextureSetWorkBudget(bool on);

// Frames also wait for the disk, since nobody sees them.
void GrTextureWaitForFiles(bool on);
