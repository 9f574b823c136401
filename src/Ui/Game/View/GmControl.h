// Keys and mouse of the view: they walk, choose, act, turn the camera and open windows.
//
// The class above the drawn world.
#pragma once

#include "Ui/Game/View/GmView.h"

extern const FrClass GmControlProc;

FR_MESSAGE(64, GmControlBindKeysMsg);     // anew, since others count from now on
