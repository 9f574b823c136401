// Sizes, places and parts of images, in pixels from the upper left corner.
#pragma once

#include "Base/rtl/Types.h"

// Of an image or of a block.
struct ImgSize
{
    uint32_t width;
    uint32_t height;
    bool operator==(const ImgSize&) const = default;
};

struct ImgPoint
{
    uint32_t x;
    uint32_t y;
    bool operator==(const ImgPoint&) const = default;
};

// x1 and y1 lie just outside.
struct ImgRect
{
    uint32_t x0;
    uint32_t y0;
    uint32_t x1;
    uint32_t y1;
    bool operator==(const ImgRect&) const = default;
};
