// The keys that open the options and lead out of the game, wherever the player is.
#pragma once

#include "Ui/Frame/FrClass.h"

// Pushed on the root frame, of whose children it makes those with the numbers 0 and 1.
extern const FrClass UiKeysProc;
