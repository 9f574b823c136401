// Friends, who is ignored and who was met lately, and how others see the player.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmFriendsProc;
