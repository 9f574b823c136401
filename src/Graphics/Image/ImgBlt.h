// Copies images and converts them between pixel formats.
//
// A conversion that no routine makes at once goes through ARGB 8888. Nothing converts into R 32F.
#pragma once

#include "Graphics/Image/ImgCalc.h"

// An image as functions take it: where its pixels are and how to read them. It owns nothing.
struct ImgView
{
    uint8_t** levels = nullptr;
    const uint32_t* palette = nullptr;     // 256 ARGB 8888 words; palette formats only
    ImgPixelFormat format = IMG_FORMAT_NONE;
    ImgSize size = {};
    uint32_t levelCount = 0;
    const uint32_t* pitches = nullptr;     // bytes between rows of blocks for each level; null when rows have no gaps
};

// One level of an image as an image of its own.
inline ImgView ImgViewOfLevel(const ImgView& image, uint32_t level)
{
    const uint32_t* pitches = image.pitches ? image.pitches + level : nullptr;
    return {image.levels + level, image.palette, image.format, ImgLevelSize(image.size, level), 1, pitches};
}

// How a source meets what the destination holds: a sum of these bits. Parts of a pixel can only be kept where the
// destination's format stores them apart.
enum ImgBltMode : uint32_t
{
    IMG_BLT_REPLACE = 0,
    IMG_BLT_BLEND = 1,
    IMG_BLT_KEEP_ALPHA = 2,
    IMG_BLT_KEEP_COLOR = 4
};

// No image of the sizes that the client allows has more levels.
constexpr uint32_t IMG_BLT_LEVEL_LIMIT = 15;
static_assert(IMG_SIDE_LIMIT >> (IMG_BLT_LEVEL_LIMIT - 1) == 1);

// Whether a conversion exists. The modes that keep parts of a pixel do for few formats.
bool ImgBltCanConvert(ImgPixelFormat to, ImgPixelFormat from, uint32_t mode);

// Converts all levels of the destination; the source has the same size. Answers the steps that each level took:
// 1, or 2 through ARGB 8888; 0 when nothing was done.
uint32_t ImgBltLevels(const ImgView& to, const ImgView& from, uint32_t mode = IMG_BLT_REPLACE);

// Copies a rectangle of the source's largest level to a point of the destination's, and brings the destination's
// lower levels up to date. Sides are powers of two; places in block formats are whole blocks.
uint32_t ImgBltRegion(const ImgView& to, ImgPoint at, const ImgView& from, const ImgRect& rect,
                      uint32_t mode = IMG_BLT_REPLACE);

// The pitches of levels whose rows have no gaps.
void ImgBltCalcPitches(ImgPixelFormat format, uint32_t width, uint32_t levelCount, uint32_t* pitches);

// Makes a rectangle of one level, in its blocks, from the level above.
void ImgBltRegenerateRect(const ImgView& image, const ImgRect& blocks, uint32_t level);
