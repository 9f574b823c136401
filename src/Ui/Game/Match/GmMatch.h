// The teams of a match, on cards in a circle.
#pragma once

#include "Ui/Frame/Frame.h"

// Ends by itself.
extern const FrClass GmMatchProc;

FrameId GmMatchShow(FrameId view);     // none unless a match with several teams begins
