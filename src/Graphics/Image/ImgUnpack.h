// Stretches one half of the alpha range over the whole, in place: such images hold two alphas in one channel.
#pragma once

#include "Graphics/Image/ImgBlt.h"

enum ImgUnpackHalf : uint32_t
{
    IMG_UNPACK_UPPER = 0,     // below it alpha becomes 0
    IMG_UNPACK_LOWER = 1      // above it alpha becomes 255
};

// For ARGB 8888 and DXT5 only.
void ImgUnpackApply(const ImgView& image, ImgUnpackHalf half);
