// One account of the portal may stand for several of the game: the player chooses which.
#pragma once

#include "Ui/Frame/FrMsg.h"

extern const FrClass ActDlgChooseAcctProc;
constexpr uint32_t ACT_ACCOUNTS_EVENT = 204;     // the application event upon which it is opened

FR_MESSAGE(6, ActAccountChosen, const char16_t* name;);
FR_MESSAGE(7, ActAccountNotChosen);
