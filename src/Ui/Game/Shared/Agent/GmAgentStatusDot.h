// Small signs of what a character suffers from, and the mark that the party gave it.
#pragma once

#include "Ui/Frame/Frame.h"
#include "Ui/Game/Shared/Window/GmFollow.h"

extern const FrClass GmAgentStatusDotProc;     // the parameter is the agent; another one is told by GmAgentMsg
