// One number of the own character with its name.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmCharStatProc;     // the parameter is a PointCounter
