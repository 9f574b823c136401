// Image memory: one heap block that holds an image's level pointers, its palette and all its levels.
//
// The block begins with the level pointers, so that an image is its table: image[0] is its largest level.
// The smallest level lies first, so that an image gains or loses its largest one without moving the others.
// MemFree frees an image. Pixels and palettes start out uninitialised, unless the flags of MemAlloc say otherwise.
#pragma once

#include "Graphics/Image/ImgCalc.h"

constexpr uint32_t IMG_CUBE_FACES = 6;

// Makes an image. A level count of 0, or above the full chain, stands for the full chain. With a place for its
// palette given, formats with a palette get one and the others null.
uint8_t** ImgMemAlloc(ImgPixelFormat format, ImgSize size, uint32_t levelCount, uint32_t** palette = nullptr,
                      uint32_t flags = 0);

// The same for pixels or blocks of any kind; has a palette exactly when there is a place for it.
uint8_t** ImgMemAllocByBits(uint32_t bitsPerPixel, ImgSize block, ImgSize size, uint32_t levelCount,
                            uint32_t** palette = nullptr, uint32_t flags = 0);

// Makes six images of one size in one block; the result is the table of the six.
uint8_t*** ImgMemAllocCube(ImgPixelFormat format, ImgSize size, uint32_t levelCount);

// Adds or removes levels at the large end: the smallest levels stay what they were, levels that are new hold
// anything. The old image is gone; use the one returned. Images with a palette are refused.
uint8_t** ImgMemSetLevelCount(uint8_t** image, ImgPixelFormat format, ImgSize newSize, uint32_t levelCount);
uint8_t** ImgMemSetLevelCountByBits(uint8_t** image, uint32_t bitsPerPixel, ImgSize block, ImgSize newSize,
                                    uint32_t levelCount);

// Whether a heap block from elsewhere is laid out as the functions above do it, so that it can be taken over.
bool ImgMemValidate(uint8_t** image, ImgPixelFormat format, ImgSize size, uint32_t levelCount, bool hasPalette);
bool ImgMemValidateByBits(uint8_t** image, uint32_t bitsPerPixel, ImgSize block, ImgSize size, uint32_t levelCount,
                          bool hasPalette);
bool ImgMemValidateCube(uint8_t*** cube, ImgPixelFormat format, ImgSize size, uint32_t levelCount);
bool ImgMemValidateCubeByBits(uint8_t*** cube, uint32_t bitsPerPixel, ImgSize block, ImgSize size, uint32_t levelCount);
