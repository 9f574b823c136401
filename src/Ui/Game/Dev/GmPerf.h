// A line of figures about the client's speed, and a graph of what the sounds do.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmPerfProc;
