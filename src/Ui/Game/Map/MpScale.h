// A part of the world on a part of the screen: where its points are seen, and what lies under the mouse.
#pragma once

#include "Base/rtl/RtlMath.h"

struct MpScale
{
    Rect world, screen;

    Vec2 ToScreen(Vec2 point) const
    {
        return {screen.x0 + (point.x - world.x0) / (world.x1 - world.x0) * (screen.x1 - screen.x0),
                screen.y0 + (point.y - world.y0) / (world.y1 - world.y0) * (screen.y1 - screen.y0)};
    }
    Vec2 ToWorld(Vec2 point) const { return MpScale{screen, world}.ToScreen(point); }
    bool Shows(Vec2 point) const     // in the world
    {
        return point.x >= world.x0 && point.x < world.x1 && point.y >= world.y0 && point.y < world.y1;
    }
};

// As large as it fits, in the middle.
MpScale MpScaleFit(const Rect& world, const Rect& screen);

// The same point of the world stays where it is on the screen.
MpScale MpScaleEnlarge(const MpScale& scale, Vec2 screen, float factor);

// The way from the middle towards a point, up to the edge.
Vec2 MpScaleToEdge(const MpScale& scale, Vec2 screen, float margin);
