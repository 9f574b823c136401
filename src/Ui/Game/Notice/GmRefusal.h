// Why something can't be done: a line in the middle of the screen, with a back of its own, as windows may lie there.
#pragma once

#include "Ui/Frame/Frame.h"

// A text (CtlText.h).
extern const FrClass GmRefusalProc;
