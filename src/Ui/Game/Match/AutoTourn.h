// The tournaments that go on by themselves: when each comes to its next step, and how its teams stand.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass AutoTournProc;

FR_MESSAGE(64, AutoTournChooseMsg, uint32_t tournament;);
