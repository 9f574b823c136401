// A trade with another player, from the invitation to the end.
#pragma once

#include "Ui/Frame/Frame.h"

// The parameter is the event TradeStarted.
extern const FrClass GmTradeProc;

// What both have given, in the chat.
void GmTradeTellCompleted(PlayerId partner);

FR_MESSAGE(64, GmTradeBeginMsg);                    // as if the player had taken the invitation
FR_MESSAGE(65, GmTradeIsOpenMsg, bool isOpen;);     // the trade goes on, and is no longer an invitation
FR_MESSAGE(66, GmTradeGetPartnerMsg, PlayerId partner;);

// To the parent.
FR_MESSAGE(6, GmTradeOver);      // only after it had begun
FR_MESSAGE(7, GmTradeBegun);     // the player has taken the invitation
