// Draws the loaded map with all who stand on it, as the camera sees it, and finds who is under the mouse.
//
// The lowest class of the view. By itself it is enough to look at a map. The camera is reset when one is made and ends.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmWorldProc;
