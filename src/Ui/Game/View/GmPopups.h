// What comes up by itself while one plays: talks, notices, hints, scenes and celebrations.
//
// The class between windows and news.
#pragma once

#include "Ui/Game/View/GmView.h"

extern const FrClass GmPopupsProc;
