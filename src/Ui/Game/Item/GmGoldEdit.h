// Text boxes for an amount of gold, which stays between a least and a most one.
#pragma once

#include "Ui/Game/Shared/Item/GmGold.h"

extern const FrClass GmGoldEditProc;

enum GmGoldEditStyle : uint32_t     // what the most is; without one it is told
{
    GM_GOLD_EDIT_DEPOSIT = 0x400,
    GM_GOLD_EDIT_WITHDRAW = 0x800,
    GM_GOLD_EDIT_CARRIED = 0x1000
};

// These tell nobody.
FR_MESSAGE(64, GmGoldEditFollowMsg, bool follows;);     // changes of the player's gold, as it does at first
FR_MESSAGE(65, GmGoldEditGetMsg, uint32_t gold;);
FR_MESSAGE(66, GmGoldEditGetMostMsg, uint32_t gold;);
FR_MESSAGE(67, GmGoldEditSetMsg, uint32_t gold;);
FR_MESSAGE(68, GmGoldEditSetToMostMsg);
FR_MESSAGE(69, GmGoldEditMostMsg, uint32_t gold;);
FR_MESSAGE(70, GmGoldEditLeastMsg, uint32_t gold;);

// To the parent.
FR_MESSAGE(6, GmGoldEdited, uint32_t gold;);
FR_MESSAGE(7, GmGoldEditMostChanged, uint32_t gold;);
FR_MESSAGE(8, GmGoldEditTooLittle);     // there is less than the least
