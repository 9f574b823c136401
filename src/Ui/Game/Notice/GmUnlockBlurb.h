// Something new that the account may use from now on: a hero, a thing, a map or a skill.
#pragma once

#include "Ui/Frame/Frame.h"

// For a queue (UiFrameQueue.h). The parameter is the event: HeroUnlocked, PvpItemUnlocked, MapReached or SkillUnlocked.
extern const FrClass GmUnlockBlurbProc;
