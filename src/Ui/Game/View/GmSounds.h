// What the player hears of news that have no place in the world: quests, skills, trades and the party.
#pragma once

#include "Ui/Frame/FrClass.h"

extern const FrClass GmSoundsProc;     // a handler of the view
