// The map of the world, over all else. The player travels from there to towns that he has been to.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass MpWorldProc;     // the parameter is the number of the world
FR_MESSAGE(6, MpWorldGivenUp);        // the player wants it closed

// In the view. It fades in and out; once it covers the view, the other windows are hidden.
void MpWorldToggle();
bool MpWorldIsOpen();     // from its first moment on, until it begins to fade out: the game's keys do nothing
bool MpWorldCovers();     // nothing is seen of what lies behind it
