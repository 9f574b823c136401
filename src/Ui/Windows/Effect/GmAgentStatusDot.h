// Small signs of what a character suffers from, and the mark that the party gave it.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmAgentStatusDotProc;     // the parameter is the agent

FR_MESSAGE(64, GmStatusDotAgentMsg, AgentId agent;);
