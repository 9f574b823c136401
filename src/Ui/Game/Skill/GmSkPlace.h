// Offers to put a new skill into a slot of the own skill bar.
#pragma once

#include "Ui/Frame/Frame.h"

// The parameter is a SkillTested (Events/CharEvents.h).
extern const FrClass GmSkPlaceProc;
FR_MESSAGE(64, GmSkPlaceOutdatedMsg);     // another skill is offered: whoever ends the window now answers nothing
