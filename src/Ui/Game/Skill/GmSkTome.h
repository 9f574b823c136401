// Choose a skill to learn from a tome.
#pragma once

#include "Ui/Frame/FrClass.h"

// The parameter is a SkillTomeShown (Events/ItemEvents.h).
extern const FrClass GmSkTomeProc;
