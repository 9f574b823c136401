// Makes mip levels, each from the one above it.
//
// Formats with graded alpha weight colours by it, so that transparent pixels don't stain their neighbours.
// R 32F, P 8, VU 88 and DXTN can't be halved.
#pragma once

#include "Graphics/Image/ImgBlt.h"

// Whether the format's levels can be made here.
bool ImgMipCanGenerate(ImgPixelFormat format);

// Makes the levels from `start`, which is at least 1, to just before `end`.
void ImgMipGenerate(const ImgView& image, uint32_t start, uint32_t end);
