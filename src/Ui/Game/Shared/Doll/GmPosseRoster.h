// A row of portraits: the own character and its heroes. One of them is chosen, and the same in all rosters.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmPosseRosterProc;

FR_MESSAGE(64, GmRosterGetMsg, AgentId agent;);
FR_MESSAGE(65, GmRosterChooseMsg, AgentId agent;);

FR_MESSAGE(6, GmRosterChosen, AgentId agent;);     // to the parent
