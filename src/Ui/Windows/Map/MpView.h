// The map that the player is on, with all that is there: ground, people, markers, flags and what the party draws. North is
// up. A click chooses who is under the mouse, or gives a signal; a line that is drawn shows on everybody's map.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass MpViewProc;

enum MpViewStyle : uint32_t
{
    MP_VIEW_WHOLE = 0x800     // the whole map, which the wheel enlarges; else what lies around the player
};

// A part of the world on a part of the screen.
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
