// A short line over the game that comes and goes.
#pragma once

#include "Ui/Frame/Frame.h"

// For a queue (UiFrameQueue.h). The parameter is the event NoticeLine.
extern const FrClass GmNotifyTextProc;
