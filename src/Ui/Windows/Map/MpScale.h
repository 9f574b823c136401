// A part of the world on a part of the screen: where its points are seen, and what lies under the mouse.
#pragma once

#include "Base/rtl/RtlMath.h"

struct MpScale
{
    Rect world, screen;

    Vec2 ToScreen(Vec2 point) const;
    Vec2 ToWorld(Vec2 point) const;
    bool Shows(Vec2 point) const;     // in the world
};

// As large as it fits, in the middle.
MpScale MpScaleFit(const Rect& world, const Rect& screen);

// The same point of the world stays where it is on the screen.
MpScale MpScaleEnlarge(const MpScale& scale, Vec2 screen, float factor);

// The way from the middle towards a point, up to the edge.
Vec2 MpScaleToEdge(const MpScale& scale, Vec2 screen, float margin);
