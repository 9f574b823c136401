// The windows of the view: those that are always there, and those that the player opens. They keep the places that the
// player gave them.
//
// The class between tags and news.
#pragma once

#include "Ui/Game/View/GmView.h"

extern const FrClass GmWindowsProc;
