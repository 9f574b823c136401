// Mip levels: how many an image has, and how large each is.
//
// Level 0 has the image's size; each further level halves both sides, never below 1.
#pragma once

#include "Graphics/Image/ImgFmt.h"

// No image that the client reads or makes has a larger side.
constexpr uint32_t IMG_SIDE_LIMIT = 16384;

// Nor has one that comes from a file more pixels: a small file can say any size.
constexpr uint64_t IMG_FILE_PIXELS_LIMIT = 4096 * 4096;

constexpr ImgSize ImgLevelSize(ImgSize size, uint32_t level)
{
    const uint32_t width = level < 32 ? size.width >> level : 0;
    const uint32_t height = level < 32 ? size.height >> level : 0;
    return {width ? width : 1, height ? height : 1};
}

// Levels of the full chain. Sides that are no power of two count as the nearest one, half-way upward.
uint32_t ImgCalcLevelCount(ImgSize size);

// Bytes of one level, its rows without gaps.
uint64_t ImgCalcLevelBytes(ImgPixelFormat format, ImgSize size, uint32_t level);
uint64_t ImgCalcLevelBytesByBits(uint32_t bitsPerPixel, ImgSize block, ImgSize size, uint32_t level);

// Bytes from one row of blocks (of pixels, where the format has none) to the next, without gaps.
uint32_t ImgCalcPitch(ImgPixelFormat format, uint32_t levelWidth);
