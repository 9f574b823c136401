// The character's window: who it is, its experience, titles, factions and records.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass AttributesProc;
extern const FrClass AttribStatsProc;     // experience and points
extern const FrClass AttribFactionsPageProc;
extern const FrClass AttribTitlesPageProc;
extern const FrClass AttribSummaryPageProc;
