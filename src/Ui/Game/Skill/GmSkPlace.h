// Offers to put a new skill into a slot of the own skill bar.
#pragma once

#include "Ui/Frame/FrClass.h"

// The parameter is a SkillTested (Events/CharEvents.h).
extern const FrClass GmSkPlaceProc;
