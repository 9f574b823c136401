// Draws shapes as a small picture: what windows show of items.
#pragma once

#include "Shape.h"

struct ViewOptions
{
    uint32_t size = 64;
    float turn = 0.6f;      // about the upright axis, in radians: 0 looks at the front
    float lean = 0.35f;     // how far one looks down
    float roll = 0;         // in the plane of the picture
    Color skin = {0.85f, 0.64f, 0.49f};
    float height = 0;     // of what is seen, in units; 0: all of it
    Vec3 centre = {};
};
Picture DrawView(std::span<const Shape> shapes, const ViewOptions& options);     // clear where nothing is
