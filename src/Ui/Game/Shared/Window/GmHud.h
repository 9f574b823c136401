// What most windows of the HUD ask.
#pragma once

#include "Ui/Frame/FrMsg.h"

// Then a click tells the party about what was clicked.
bool GmIsActionKeyHeld();

// For windows that are as large as their child 0.
void GmMeasureFirstChild(FrameId frame, FrMeasureMsg& in);
