// Hills under a sky, paler the farther away they are.
#pragma once

#include "Color.h"
#include "Outline.h"

struct Land
{
    uint32_t seed = 0;
    float width = 1;     // of what is shown, when its height is 1
    Color sky, ground, haze, sun;
};

// The point lies within 0 to 1 on both sides of the picture.
Color PaintLand(const Land& land, Point at, float pixelHeight);
