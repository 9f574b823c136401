// Not built yet.
#include "Client/Item/ItCli.h"

ItCliEquipped ItCliAgentGetEquippedItem(AgentId, uint32_t)
{
    return {};
}

uint32_t ItCliItemGetEquipSlot(ItemId)
{
    return EQUIPMENT_SLOT_NONE;
}

uint32_t ItCliItemGetWeaponSets(ItemId)
{
    return {};
}

uint32_t ItCliGetActiveWeaponSet()
{
    return {};
}

ItCliWeapons ItCliGetWeaponSet(uint32_t)
{
    return {};
}

uint32_t ItCliGetGold()
{
    return {};
}

uint32_t ItCliGetStorageGold()
{
    return {};
}

bool ItCliAgentHasEquipSummary(AgentId)
{
    return {};
}

std::span<const ItCliEquipSummaryEntry> ItCliAgentGetEquipSummary(AgentId)
{
    return {};
}
