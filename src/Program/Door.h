// The way into the game until its screens are there: loads the map that the server wants, and shows the view once the
// player's character stands on it.
#pragma once

#include "Ui/Frame/Frame.h"

// The parameter is what is shown while there is no game.
struct DoorParam
{
    const FrClass* outside = nullptr;
};
extern const FrClass DoorProc;
