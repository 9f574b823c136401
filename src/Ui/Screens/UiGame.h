// Decides which screen there is: before the game, in it, and on the way.
#pragma once

#include "Ui/Frame/FrClass.h"

extern const FrClass UiGameProc;
