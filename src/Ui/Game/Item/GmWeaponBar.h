// The weapon sets of the own character.
#pragma once

#include "Ui/Frame/FrMsg.h"

extern const FrClass GmWeaponBarProc;

FR_MESSAGE(64, GmWeaponBarSelectMsg, uint32_t set;);
FR_MESSAGE(65, GmWeaponBarCycleMsg, bool isForward;);     // to the next set that is shown
