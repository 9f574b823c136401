// Commands a pet: how it fights, and whom. The parameter is its agent.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmPetCommanderProc;

FR_MESSAGE(64, GmPetCommanderGetMsg, AgentId pet;);
