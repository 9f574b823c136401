// The way to the next level, and a button that tells of a new one.
#pragma once

#include "Ui/Frame/Frame.h"

// Tells CtlClicked when the player wants to see what the new level brought.
extern const FrClass GmLevelProgressProc;
