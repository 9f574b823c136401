// Not built yet.
#include "Client/Item/ItCli.h"

bool ItCliRequestMove(ItemId, uint32_t, uint32_t)
{
    return {};
}

bool ItCliRequestMoveCount(ItemId, uint32_t, uint32_t, uint32_t)
{
    return {};
}

void ItCliItemDestroy(ItemId)
{
}

void ItCliItemUse(ItemId)
{
}

void ItCliItemUseOn(ItemId, ItemId)
{
}

void ItCliItemAcknowledge(ItemId)
{
}

void ItCliRequestItem130(uint32_t, ItemId)
{
}

void ItCliRequestAgentItem(AgentId, ItemId)
{
}

void ItCliRequestDye(ItemId, std::span<const ItemId>)
{
}

void ItCliRequestTomeUse(ItemId, SkillId)
{
}

void ItCliRequestGoldMove(uint32_t, uint32_t)
{
}

void ItCliRequestBagEquip(ItemId, uint32_t)
{
}

void ItCliRequestBagMove(ItemId, uint32_t, uint32_t)
{
}

void ItCliRequestBagIndex(uint32_t, uint32_t)
{
}

void ItCliAuxAcceptAll(uint32_t)
{
}

void ItCliRequestBookOpen(ItemId)
{
}

void ItCliRequestBookItem(ItemId, ItemId, uint32_t)
{
}

void ItCliRequestBookPage(ItemId, uint32_t, uint32_t, uint32_t)
{
}

void ItCliItemSalvageStart(AgentId, ItemId, ItemId)
{
}

void ItCliSalvageCancel()
{
}

void ItCliRequest124()
{
}

void ItCliSalvageMaterials()
{
}

void ItCliSalvageComponent(uint32_t)
{
}

void ItCliUpgradeCancel()
{
}

void ItCliUpgradeAccept()
{
}

void ItCliRequestEquipSummary(AgentId)
{
}

void ItCliRequestEquipColor(uint32_t, uint32_t)
{
}

void ItCliRequestPvpItem(AgentId, const ItCliPvpItem&)
{
}
