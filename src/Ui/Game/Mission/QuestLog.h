// The quests of the player, and what each of them asks for.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass QuestLogProc;
