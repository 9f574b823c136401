// The part of the party's window that there is in towns: who else is invited, who is ready, and where the party enters.
#pragma once

#include "Ui/Frame/Frame.h"

// Takes PtMissionMsg and PtChoosingMsg, and tells PtMissionsOffered.
extern const FrClass PtTownProc;
FR_MESSAGE(64, PtTownRefreshMsg);     // something about the party has changed
