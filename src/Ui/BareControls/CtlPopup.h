// Lists that open beside a control: below it, or above where they would leave the screen.
#pragma once

#include "Ui/Frame/Frame.h"

struct CtlPopupPlace
{
    float inset, extraWidth;
    float upBelow, upAbove;     // how far up the list is moved when it stands there
};

// For the control's FrLayoutMsg. The list is as high as it needs to be, up to the limit and to the room on its side.
void CtlPlacePopup(FrameId control, FrameId popup, const Rect& outer, const CtlPopupPlace& place, float mostHeight);
