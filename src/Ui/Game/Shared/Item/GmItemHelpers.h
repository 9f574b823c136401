// What the player does with items by dragging them: put on, take off, move, split.
//
// An inventory is named by an agent of its own, which is not the one that carries it.
#pragma once

#include "Base/rtl/Ids.h"

// The bags that a window can show.
constexpr uint32_t INV_CARRIED_BAGS = 5, INV_BAG_MATERIALS = 5, INV_BAG_AUXILIARY = 6, INV_BAG_FIRST_STORED = 7;
constexpr uint32_t INV_STORED_BAGS = 9;
constexpr uint32_t INV_BAG_EQUIPMENT = 4;     // holds only what can be worn
constexpr bool InvIsStorage(uint32_t bag)
{
    return bag == INV_BAG_MATERIALS || (bag >= INV_BAG_FIRST_STORED && bag < INV_BAG_FIRST_STORED + INV_STORED_BAGS);
}

// Of the positions in ItCliItemGetSlotMask.
bool GmItemHelpersIsHandSlotMask(uint32_t mask);
bool GmItemHelpersIsArmorSlotMask(uint32_t mask);

// Between an inventory and the own character or hero who carries it; nobody for others.
AgentId GmItemHelpersOwnerToAgent(AgentId owner);
AgentId GmItemHelpersAgentToOwner(AgentId agent);

ItemId GmItemHelpersGetWeapon(AgentId agent);     // in the hand of the own character or a hero; none of others

void GmItemHelpersEquipItem(ItemId item, AgentId agent);
void GmItemHelpersUnequipToBag(AgentId agent, uint32_t equipmentSlot, uint32_t bag, uint32_t slot);

// Takes off what is worn, and splits a stack unless it is the whole quantity. False for a bag that holds something.
bool GmItemHelpersMoveItem(ItemId item, uint32_t quantity, uint32_t bag, uint32_t slot);
