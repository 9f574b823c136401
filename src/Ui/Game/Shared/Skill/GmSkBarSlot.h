// A slot of a skill bar. It always shows what the character client has there.
#pragma once

#include "Ui/Game/Shared/Window/GmFollow.h"
#include "Ui/Game/Shared/Window/GmSide.h"

// The parameter is its number on the bar; of GmSkBarStyle it takes what concerns single skills.
extern const FrClass GmSkBarSlotProc;

// From the bar:
FR_MESSAGE(65, GmSkBarSlotSideMsg, GmSide side;);     // where the bar stands
FR_MESSAGE(66, GmSkBarSlotLightMsg, bool isLit;);
FR_MESSAGE(67, GmSkBarSlotDimMsg, bool isDim;);
