// Not built yet.
#include "Client/Item/ItCli.h"

AgentId ItCliItemGetOwner(ItemId)
{
    return {};
}

uint32_t ItCliItemGetBagIndex(ItemId)
{
    return BAG_NONE;
}

uint32_t ItCliItemGetSlotIndex(ItemId)
{
    return {};
}

bool ItCliItemIsPlaced(ItemId)
{
    return {};
}

ItCliBagSize ItCliItemGetBagSize(ItemId)
{
    return {};
}

bool ItCliIsBagIndex(uint32_t)
{
    return {};
}

bool ItCliHasOwnInventory()
{
    return {};
}

AgentId ItCliGetOwnInventoryAgent()
{
    return {};
}

ContainerId ItCliOwnBagGetId(uint32_t)
{
    return {};
}

ItemId ItCliOwnBagGetItem(uint32_t)
{
    return {};
}

uint32_t ItCliOwnBagGetItemCount(uint32_t)
{
    return {};
}

uint32_t ItCliOwnBagGetSlotCount(uint32_t)
{
    return {};
}

std::vector<ItemId> ItCliOwnBagListItems(uint32_t)
{
    return {};
}

uint32_t ItCliOwnGetStorageCount()
{
    return {};
}

ItemId ItCliFindOwnItemByKey(uint32_t, ItemId)
{
    return {};
}

std::vector<ItemId> ItCliAgentListItems(AgentId)
{
    return {};
}
