// Tips about items. Those of items that exist follow their changes, and are empty when the item has gone.
#pragma once

#include "Text/Rules/ItemName.h"
#include "Ui/Frame/Frame.h"

struct GmTipItemParam
{
    uint32_t item = 0;                     // an ItemId, or the row of a table
    uint32_t options = ITEM_NAME_FULL;     // ItemNameOptions
};
extern const FrClass GmTipItemProc;
extern const FrClass GmTipItemPvpProc;        // the row of an item that is made for matches
extern const FrClass GmTipItemUnlockProc;     // the row of what an account unlocks

constexpr uint32_t GM_TIP_ITEM_FOR_OWNER = 0x400;     // a style: with what the level of its owner makes of it
uint32_t GmTipItemGetLevel(ItemId item);              // that one, or the player's own where nobody owns it yet

struct GmTipItemValueParam
{
    ItemId item{};
    uint32_t quantity = 0;     // that is meant; 0: all of the stack
    uint32_t options = ITEM_NAME_FULL;
};
extern const FrClass GmTipItemValueProc;

struct GmTipItemCompareParam
{
    ItemId item{}, other{};
    uint32_t options = ITEM_NAME_FULL;
};
extern const FrClass GmTipItemCompareProc;     // both, one below the other

struct GmTipItemCraftParam
{
    ItemId item{};
    uint32_t batch = 1;     // how many are needed for one piece
    uint32_t options = ITEM_NAME_FULL;
};
extern const FrClass GmTipItemCraftProc;

struct GmTipItemKindParam
{
    uint32_t kind = 0;     // of materials and the like
};
extern const FrClass GmTipItemKindProc;
