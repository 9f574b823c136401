// Lists that open beside a control: below it, or above where they would leave the screen.
#pragma once

#include "Ui/Frame/Frame.h"

#include <cmath>

struct CtlPopupPlace
{
    float inset, extraWidth;
    float upBelow, upAbove;     // how far up the list is moved when it stands there
};

// Where the mouse was on the screen when a frame last heard of it. Frames also hear of it when something else has moved,
// and then the choice in a list stays with the keys.
class CtlMouseTrail
{
public:
    bool HasMoved(FrameId frame, const FrMouse& now);     // also the first time

private:
    Vec2 m_last{INFINITY, INFINITY};
};

// For the control's FrLayoutMsg. The list is as high as it needs to be, up to the limit and to the room on its side.
void CtlPlacePopup(FrameId control, FrameId popup, const Rect& outer, const CtlPopupPlace& place, float mostHeight);
