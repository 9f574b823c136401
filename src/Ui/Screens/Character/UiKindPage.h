// Asks what kind of character is to be made: one who plays the chapters, or one for matches only.
#pragma once

#include "Ui/Screens/Character/UiPregame.h"

// Tells UiKindChosen, or that the player wants to go back.
extern const FrClass CrPvpPvmProc;

FR_MESSAGE(6, UiKindBack);
