// One account of the portal may stand for several of the game: the player chooses which.
#pragma once

#include "Ui/Frame/FrMsg.h"

extern const FrClass ActDlgChooseAcctProc;

FR_MESSAGE(6, ActAccountChosen, const char16_t* name;);
FR_MESSAGE(7, ActAccountNotChosen);
