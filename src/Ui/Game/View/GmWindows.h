// The windows of the view: those that are always there, and those that the player opens. They keep the places that the
// player gave them.
//
// The class between tags and news.
#pragma once

#include "Platform/Pref/PrApi.h"
#include "Ui/Game/View/GmView.h"

extern const FrClass GmWindowsProc;

// Where the player last put a window that finds its height itself.
void GmWindowRestorePlace(FrameId window, PrWindow place);
