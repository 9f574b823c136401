// Windows that stand in until the real ones are there: how oneself and the target are, and the own skills.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmFirstStatusProc;     // of the player, and of the target with this style
constexpr uint32_t GM_FIRST_OF_TARGET = 0x400;
extern const FrClass GmFirstBarProc;
