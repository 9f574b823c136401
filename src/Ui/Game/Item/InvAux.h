// Items that wait for the player, who takes them all with one button.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass InvAuxProc;
