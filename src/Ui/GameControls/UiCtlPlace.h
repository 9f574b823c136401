// The handle with which a player moves and resizes a window of the HUD.
#pragma once

#include "Platform/Pref/PrConst.h"
#include "Ui/Frame/Frame.h"

// The parameter is a UiCtlPlaceTarget.
extern const FrClass UiCtlPlaceProc;

struct UiCtlPlaceTarget
{
    uint32_t child = 0;     // the window's id among the handle's siblings
    PrWindow window{};      // where its place is kept
};
