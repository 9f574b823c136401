// Draws shapes as pictures: what windows show of items, and the figures on cards.
#pragma once

#include "Shape.h"

struct ViewOptions
{
    uint32_t width = 64, height = 64;
    float turn = 0.6f;      // about the upright axis, in radians: 0 looks at the front
    float lean = 0.35f;     // how far one looks down
    float roll = 0;         // in the plane of the picture
    float scale = 0;        // pixels for a unit; 0: everything fits in
    Vec2 origin = {};       // the pixel at which the model stands then
    float bold = 0;         // pixels by which all of it grows, so that one also sees what is slim
    Color skin = {0.85f, 0.64f, 0.49f};
    Color sun = {1, 1, 1};
    Color sky = {1, 1, 1};
};
Picture DrawView(std::span<const Shape> shapes, const ViewOptions& options);     // clear where nothing is
