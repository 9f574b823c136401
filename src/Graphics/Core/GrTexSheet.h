// Texture sheets: one texture shared out in rectangles, each a texture of its own to its user.
//
// A rectangle is free again when the last handle to its texture is closed. The user draws with texture coordinates
// inside the rectangle.
#pragma once

#include "Graphics/Core/GrTex.h"

// A render target, ARGB 8888.
HGrTextureSheet GrTextureSheetCreate(ImgSize size);

// Null when there is no room.
HGrTexture GrTextureSheetGetTexture(HGrTextureSheet sheet, ImgSize size, ImgRect& rect);

// Large rectangles, of a quarter of the sheet or more, are not tried: the answer for them may be too hopeful.
bool GrTextureSheetCanFit(HGrTextureSheet sheet, ImgSize size);

HGrTexture GrTextureSheetGetFullTexture(HGrTextureSheet sheet);
bool GrTextureSheetIsFull(HGrTextureSheet sheet);
