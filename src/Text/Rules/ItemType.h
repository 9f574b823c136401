// Types of items: where characters wear them, and which improvements and containers they fit.
#pragma once

#include "Messages/ItemFlags.h"
#include "Messages/ItemType.h"
#include "Messages/ItemUpgradeFlags.h"
#include "Text/TextApi.h"

uint32_t ItemTypeGetSlot(uint32_t type);     // ITEM_SLOT_NONE for what isn't worn
uint32_t ItemTypeGetSlotMask(uint32_t type);
TextId ItemTypeGetName(uint32_t type);

// Whether an item is of the wanted type, or of the group that it stands for.
bool ItemTypeMatches(uint32_t wanted, uint32_t type);

// Whether an improvement may go onto an item; strict, also by what the item is already.
bool ItemTypeFitsUpgrade(uint32_t upgradeFlags, uint32_t type, uint32_t itemFlags, bool strict);
