// A hint with a picture, or with one of the own skills.
#pragma once

#include "Ui/Frame/Frame.h"

// For a queue (UiFrameQueue.h). The parameter is the event HintWanted. Posts HintShown.
extern const FrClass GmHintProc;
