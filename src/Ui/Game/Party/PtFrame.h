// The party: how its members are, who else is invited, and where it enters. Who watches a match chooses one of its parties.
#pragma once

#include "Ui/Game/Party/GmSelectMission.h"

extern const FrClass PtFrameProc;

FR_MESSAGE(65, PtMissionMsg, MapId map; int32_t option;);     // the one that the player has chosen
FR_MESSAGE(67, PtChoosingMsg, bool isChoosing;);              // the player does so now

// What it tells.
FR_MESSAGE(6, PtHidden);     // who watches has closed it
FR_MESSAGE_LIKE(8, PtMissionsOffered, GmSelectMissionParam);
