// Friends, who is ignored and who was met lately, and how others see the player.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmFriendsProc;
extern const FrClass GmFriendsPanelProc;     // what it shows while the player is logged in
