// The meters that the server defines for a mission: lying or upright, as the window is.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmMissionProgressProc;
