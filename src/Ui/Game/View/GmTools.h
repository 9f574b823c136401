// For the server's own people: keys that show how the game works, and what they examine.
//
// The class of the view above keys and mouse, so its keys come first.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmToolsProc;

void GmToolsBindKeys(FrameId view);     // if the server allows them
