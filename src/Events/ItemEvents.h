// Items, what they lie in, and equipment. The agent is who owns the inventory.
#pragma once

#include "Base/rtl/Ids.h"
#include "Events/GamePost.h"

#include <array>

GAME_EVENT(0x103, ItemChanged, ItemId item;);
GAME_EVENT(0x104, ItemFilesArrived, ItemId item;);

// --- Bags, by their positions ---

GAME_EVENT(0x0E0, BagAdded, AgentId agent; uint32_t position; ItemId bagItem;);
GAME_EVENT(0x0E1, BagCompacted, AgentId agent; uint32_t position;);
GAME_EVENT(0x0E2, BagsSwapped, AgentId agent; uint32_t position, otherPosition;);
GAME_EVENT(0x0E3, BagRemoved, AgentId agent; uint32_t position;);
GAME_EVENT(0x0E4, BagResized, AgentId agent; uint32_t position, slots;);
GAME_EVENT(0x0E5, StoragePanesChanged);
GAME_EVENT(0x0EB, ItemPlaced, AgentId agent; ItemId item; uint32_t position, slot;);
GAME_EVENT(0x0EE, ItemLeft, AgentId agent; ItemId item; uint32_t position, slot;);

// --- Equipment and gold ---

GAME_EVENT(0x0EC, ItemEquipped, AgentId agent; ItemId item; uint32_t slot; bool isShown;);
GAME_EVENT(0x0EF, ItemUnequipped, AgentId agent; ItemId item; uint32_t slot;);
GAME_EVENT(0x0F7, EquipmentSummarised, AgentId agent;);
GAME_EVENT(0x0E6, WeaponSetActivated, AgentId agent; uint32_t set;);
GAME_EVENT(0x0E7, WeaponSetRefused, uint32_t spare, set;);
GAME_EVENT(0x0E8, WeaponSetChanged, AgentId agent; uint32_t set;);
GAME_EVENT(0x0ED, ItemWeaponSetsChanged, AgentId agent; ItemId item; uint32_t sets;);     // a bit for each set
GAME_EVENT(0x0E9, GoldChanged, AgentId agent; uint32_t gold;);
GAME_EVENT(0x0EA, StorageGoldChanged, AgentId agent; uint32_t gold;);

// --- While a character is created ---

GAME_EVENT(0x0F4, CreationItemTouched, ItemId item;);
GAME_EVENT(0x0F8, CreationItemKept, ItemId item;);
GAME_EVENT(0x0F5, CreationItemAdded, ItemId item;);
GAME_EVENT(0x0F6, CreationItemRemoved, ItemId item;);

// --- Books, tomes, salvage and upgrades ---

GAME_EVENT(0x0F0, BookClosed, FileId soundFile;);
GAME_EVENT(0x0F1, BookShown, ItemId item; FileId soundFile;);
GAME_EVENT(0x100, SkillTomeShown, ItemId item; ProfessionId profession; uint32_t isElite;);

GAME_EVENT(0x0FF, SalvageKitChosen, ItemId target, kit;);     // none of both: no longer
GAME_EVENT(0x0FA, SalvageOffered, uint32_t value; ItemId item; std::array<uint32_t, 3> components;);
GAME_EVENT(0x0FB, SalvageClosed);
GAME_EVENT(0x0FC, SalvageNotice359);
GAME_EVENT(0x0FD, SalvageNotice360);
GAME_EVENT(0x0FE, SalvageNotice361, uint32_t value;);

GAME_EVENT(0x105, UpgradeOffered, uint32_t a; ItemId item; std::array<uint32_t, 3> values;);
GAME_EVENT(0x106, UpgradeShown, uint32_t a, b;);
GAME_EVENT(0x107, UpgradeClosed);
GAME_EVENT(0x108, UpgradeNotice366);
GAME_EVENT(0x109, UpgradeNotice367, uint32_t value;);

GAME_EVENT(0x0F2, MarketChanged, uint32_t slot, count;);
