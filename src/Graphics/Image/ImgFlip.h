// Mirrors images in place.
#pragma once

#include "Graphics/Image/ImgBlt.h"

// Both together turn the image by half a circle. Blocks are mirrored without loss, but for levels that are larger than
// a block and don't end with one: these are coded again. DXTN can't be mirrored.
void ImgFlipLevels(const ImgView& image, bool horizontal, bool vertical);
