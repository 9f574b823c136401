// Types of items: where characters wear them, and which improvements and containers they fit.
#pragma once

#include "Text/TextApi.h"

// Types that items have, of which the rules know these by name. Some stand for groups of others.
enum ItemType : uint32_t
{
    ITEM_TYPE_SALVAGE = 0,
    ITEM_TYPE_BAG = 3,
    ITEM_TYPE_SHOES = 4,
    ITEM_TYPE_LONGBOW = 5,
    ITEM_TYPE_COAT = 7,
    ITEM_TYPE_UPGRADE = 8,
    ITEM_TYPE_USABLE = 9,
    ITEM_TYPE_DYE = 10,
    ITEM_TYPE_MATERIAL = 11,
    ITEM_TYPE_MITTS = 13,
    ITEM_TYPE_CAP = 16,
    ITEM_TYPE_WRECK = 17,
    ITEM_TYPE_KEY = 18,
    ITEM_TYPE_TROUSERS = 19,
    ITEM_TYPE_GOLD = 20,
    ITEM_TYPE_TROPHY = 21,
    ITEM_TYPE_KIT = 29,
    ITEM_TYPE_SCROLL = 31,
    ITEM_TYPE_TWIN_KNIVES = 32,
    ITEM_TYPE_TICKET = 33,
    ITEM_TYPE_FIGURINE = 34,
    ITEM_TYPE_BOOK = 43
};

enum ItemFlags : uint32_t
{
    ITEM_HAS_VALUE = 0x1,
    ITEM_UNIQUE = 0x10,
    ITEM_RARE_MATERIAL = 0x20,
    ITEM_RARE = 0x20000,
    ITEM_TWO_HANDED = 0x200000,
    ITEM_UNCOMMON = 0x400000,
    ITEM_CUSTOMIZED = 0x800000,
    ITEM_OLD_FORM = 0x4000000,
    ITEM_TAKES_INSCRIPTION = 0x8000000,
    ITEM_FOR_MATCHES = 0x10000000
};

// The flags of an improvement say what it is; exactly one of these.
enum ItemUpgradeFlags : uint32_t
{
    ITEM_UPGRADE_PREFIX = 0x10000,
    ITEM_UPGRADE_SUFFIX = 0x100000,
    ITEM_UPGRADE_INSCRIPTION = 0x4000000
};

uint32_t ItemTypeGetSlot(uint32_t type);     // ITEM_SLOT_NONE for what isn't worn
uint32_t ItemTypeGetSlotMask(uint32_t type);
TextId ItemTypeGetName(uint32_t type);

// Whether an item is of the wanted type, or of the group that it stands for.
bool ItemTypeMatches(uint32_t wanted, uint32_t type);

// Whether an improvement may go onto an item; strict, also by what the item is already.
bool ItemTypeFitsUpgrade(uint32_t upgradeFlags, uint32_t type, uint32_t itemFlags, bool strict);
