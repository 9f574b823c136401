// Hills under a sky, paler the farther away they are.
#pragma once

#include "Color.h"
#include "Outline.h"

struct Land
{
    uint32_t seed = 0;
    Color sky, ground, haze, sun;
};

// The point lies within 0 to 1 on both sides of a picture that is so many times wider than high.
Color PaintLand(const Land& land, Point at, float width, float pixelHeight);
