// Cuts a line of text into bands, which are rendered one after another into one buffer and packed into textures.
//
// The line is measured in columns and rows of the font's cell, rows from the top. On screen it is scaled to a display
// height, its origin is the lower left corner, and y grows upward. Each band shares a column with the next one, so that
// the textures can be filtered without a seam.
#pragma once

#include "Base/rtl/Array.h"
#include "Base/rtl/RtlMath.h"
#include "Graphics/Image/Font/FntHash.h"
#include "Graphics/Image/ImgBlt.h"

constexpr uint32_t FNT_TEXTURE_SIDE = 256;

struct FntBand
{
    ImgSize buffer = {4, 4};     // of the coverages
    Array<uint8_t> storage;      // all levels
    Array<uint8_t*> levels;
    ImgRect window = {};     // what the clip rectangle leaves of the line; empty when nothing is visible
};

// Finds the visible part of a line and makes the buffer for its bands.
void FntBandInit(FntBand& band, float displayHeight, const Vec2& origin, const Rect& clip, ImgSize text);

// Makes the buffer: with levels as a texture that is at most 256 wide and high, else for the whole window.
void FntBandAlloc(FntBand& band, bool hasLevels);

// The window with a column more on each side and a row more below.
ImgSize FntBandGetSize(const FntBand& band);

// Clears a part of the buffer's first level, its rows without gaps, and answers it.
uint8_t* FntBandClear(FntBand& band, ImgSize size);

// A band's place in the line, and the size of the buffer that it takes. The first one starts a column before the line.
struct FntBandRect
{
    FntWindow window;
    ImgSize buffer;
};
// False behind the last band.
bool FntBandGetRect(const FntBand& band, uint32_t index, FntBandRect& rect);

// Where a band lies in which texture.
struct FntBandSlot
{
    uint32_t texture;
    ImgPoint at;
};
FntBandSlot FntBandGetSlot(const FntBand& band, uint32_t index);

// The textures that all bands together need.
struct FntBandTextures
{
    uint32_t count;
    ImgSize fullSize;
    ImgSize lastSize;
    uint32_t levelCount;
    uint32_t lastLevelCount;
};
FntBandTextures FntBandLayout(const FntBand& band);
