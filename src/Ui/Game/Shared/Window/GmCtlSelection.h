// A highlight around something that can be chosen. The mouse goes through it.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmCtlSelectionProc;

FR_MESSAGE(64, GmSelectionHoverMsg, bool isOver;);
FR_MESSAGE(65, GmSelectionChosenMsg, bool isChosen;);
