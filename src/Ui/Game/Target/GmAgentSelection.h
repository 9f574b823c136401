// The target, with a button that lets go of it.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmAgentSelectionProc;
