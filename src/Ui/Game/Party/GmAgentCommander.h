// Commands a hero: how it fights, whom, and with which skills. GmAgentMsg says whom it shows.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmAgentCommanderProc;
