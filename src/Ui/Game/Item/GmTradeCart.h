// One side of a trade: seven slots for items, and a line that names them. The trade itself is the parent's.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmTradeCartProc;

constexpr uint32_t GM_TRADE_CART_VEILED = 0x400;     // a style, at first
constexpr uint32_t GM_TRADE_CART_SLOTS = 7;

struct GmTradeItem
{
    ItemId item{};
    uint32_t quantity = 0;
};
FR_MESSAGE_LIKE(64, GmTradeCartAddMsg, GmTradeItem);
FR_MESSAGE(65, GmTradeCartTakenMsg);     // the server has taken the last addition
FR_MESSAGE(66, GmTradeCartClearMsg);
FR_MESSAGE(67, GmTradeCartRefusedMsg, ItemId item;);     // an addition; without an item the last one
FR_MESSAGE(68, GmTradeCartVeilMsg, bool isVeiled;);
FR_MESSAGE(69, GmTradeCartLockMsg, bool isLocked;);     // nothing can be removed

// To the parent.
FR_MESSAGE_LIKE(6, GmTradeCartAdded, GmTradeItem);     // by the player
FR_MESSAGE_LIKE(7, GmTradeCartRemoved, GmTradeItem);
