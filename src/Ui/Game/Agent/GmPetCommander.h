// Commands a pet: its mode and its target. The parameter is its agent.
#pragma once

#include "Ui/Game/Agent/GmCommander.h"

extern const FrClass GmPetCommanderProc;
