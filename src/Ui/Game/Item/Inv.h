// The inventory: whose it is, what is worn, the bags, and what lies in one of them.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass InvProc;

FR_MESSAGE(64, InvMakeRoomMsg);     // another window shows all bags but the last one
FR_MESSAGE(65, InvTakeBackMsg);     // the window of all bags has closed
FR_MESSAGE(66, InvShowBagMsg, uint32_t bag;);
FR_MESSAGE(67, InvToggleBagMsg, uint32_t bag;);

// To the parent.
FR_MESSAGE(6, InvBagShown, uint32_t bag;);
FR_MESSAGE(7, InvBagsWanted);     // here, and not in the window of all bags
FR_MESSAGE(8, InvAreBagsElsewhere, bool answer;);
FR_MESSAGE(9, InvSetsWanted);
FR_MESSAGE(10, InvPvpItemsWanted);
