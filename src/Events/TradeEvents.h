// Trading between two players.
#pragma once

#include "Base/rtl/Ids.h"
#include "Events/GamePost.h"

GAME_EVENT(0x15E, TradeStarted, bool isAsked; PlayerId partner;);     // the partner asked, or has agreed
GAME_EVENT(0x15B, TradeEnded);
GAME_EVENT(0x15D, TradeCompleted);
GAME_EVENT(0x101, TradeItemOffered, ItemId item;);
GAME_EVENT(0x102, TradeItemWithdrawn, ItemId item;);     // or the trade has ended
GAME_EVENT(0x15C, TradePartnerSubmitted, uint32_t gold;);
GAME_EVENT(0x15F, TradePartnerNotice);
GAME_EVENT(0x160, TradePartnerCleared);
GAME_EVENT(0x161, TradeLocked);
GAME_EVENT(0x162, TradePartnerCount, uint32_t count;);

// Of what the client asked for; the number is that of the message.
GAME_EVENT(0x163, TradeRefused, uint32_t request;);
GAME_EVENT(0x164, TradeDone, uint32_t request;);
