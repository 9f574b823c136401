// The map that the player is on, with all that is there: ground, people, markers, flags and what the party draws. North is
// up. A click chooses who is under the mouse, or gives a signal; a line that is drawn shows on everybody's map.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass MpViewProc;

enum MpViewStyle : uint32_t
{
    MP_VIEW_WHOLE = 0x800     // the whole map, which the wheel enlarges; else what lies around the player
};
