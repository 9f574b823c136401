// Commands a hero: its mode, its target and its skills. GmCommander.h tells what it is told.
#pragma once

#include "Ui/Game/Agent/GmCommander.h"

extern const FrClass GmAgentCommanderProc;
